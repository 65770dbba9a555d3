#include "saveImage.h"

#include "ExtendedAttributes.h"
#include "FileReplacement.h"
#include "FileTransfer.h"
#include "IVEditingManager.h"
#include "Metadata.h"
#include "StoredEdits.h"

namespace fs = std::filesystem;
using KXImageIO::Metadata;

namespace {

// A sidecar speaks for every picture of its name, and may be a raw file's. So it stays as it is, and an edit
// keeps it from turning the new pixels again.
void overruleSidecar(Edits &edits, const fs::path &file, int orientation)
{
    Metadata sidecar;
    sidecar.readSidecar(file);
    const auto told = sidecar.getTag(Metadata::Image, Metadata::OrientationTag);
    if (told && told->integer() != orientation)
        edits.frames[Edits::AllFrames].orientation = orientation;
}

// Edits hide what a file says, so they must not hide the preset.
void takePreset(Edits &edits, const IPTCPreset &preset)
{
    for (const ConversionTag &field : iptcConversionTags()) {
        if (const QString key = field.metadataKey(); preset.has(field) && edits.iptc.contains(key))
            edits.iptc[key] = preset.merged(field, edits.iptc[key].toString());
    }
    edits.keywords = preset.mergedKeywords(edits.keywords);
    edits.tags = preset.mergedTags(edits.tags);
}

void store(const Edits &edits, const fs::path &file)
{
    if (const auto attributes = StoredEdits::changes({}, edits); !attributes.empty())
        ExtendedAttributes(file).setValues(attributes);
}

void replaceOwn(IVImage &image, FileReplacement &replacement, const IPTCPreset &preset, int orientation)
{
    IVEditingManager &manager = IVEditingManager::defaultEditingManager();
    IVEditingObject &object = image.editingObject();
    Edits sidecar;
    overruleSidecar(sidecar, image.path(), orientation);
    Edits kept = object.edits();

    replacement.replace({AttributeNames::orientation, AttributeNames::crop, AttributeNames::adjustments});
    KXFSRef::replaced(image.path());
    const auto settle = [&](Edits &edits) {
        edits.discardEditingChanges();
        edits.frames = sidecar.frames;
        takePreset(edits, preset);
    };
    settle(kept);
    object.change([&](Edits &edits) { edits = kept; });
    image.contentChanged();
    manager.saveChanges();
    if (object.hasChanges())
        return; // the manager has told why, and tries again
    // The stars and keywords that only the old content had are among them.
    store(kept, image.path());
    manager.discardEdits(image.fsRef()); // so that no undo brings back a turn of the old pixels
}

void placeAlone(const UnfinishedItem &made, const fs::path &file, bool replaces)
{
    using enum FileTransfer::Existing;
    FileTransfer transfer;
    transfer.place(made, file, !replaces ? Keep : transfer.hasTrash(file.parent_path()) ? Trash : Delete);
    transfer.flush();
}

} // namespace

// Another name of the same content is another picture, with a future of its own.
bool isOwnFile(const fs::path &picture, const fs::path &file)
{
    std::error_code error;
    return fs::equivalent(picture, file, error)
        && (fs::hard_link_count(file) == 1 || fs::canonical(picture) == fs::canonical(file));
}

void saveImage(IVImage &image, const fs::path &file, const SaveSettings &settings, const SaveOptions &options)
{
    const SavedPicture picture(image, settings, options.stop);
    const IPTCPreset preset = settings.includeMetadata ? settings.preset : IPTCPreset();
    if (options.replaces && isOwnFile(image.path(), file)) {
        FileReplacement replacement(file);
        picture.writeInto(replacement.path(), options.progress);
        return replaceOwn(image, replacement, preset, picture.orientation());
    }

    const UnfinishedItem made(file);
    picture.writeInto(made.path(), options.progress);
    if (options.place)
        options.place(made);
    else
        placeAlone(made, file, options.replaces);
    Edits edits;
    edits.tags = preset.mergedTags({});
    overruleSidecar(edits, file, picture.orientation());
    store(edits, file);
}
