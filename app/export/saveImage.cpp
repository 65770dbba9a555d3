#include "saveImage.h"

#include "ExtendedAttributes.h"
#include "FileReplacement.h"
#include "FileTransfer.h"
#include "IVEditingManager.h"
#include "Metadata.h"
#include "PropertyList.h"
#include "StoredEdits.h"
#include "SystemAttributes.h"
#include "text.h"

#include <stdexcept>

#include <unistd.h>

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

[[noreturn]] void keepOriginal(const char *why)
{
    throw std::runtime_error((text(why) + ' ' + text("It can be saved under another name.")).toStdString());
}

void checkReplaceable(const IVImage &image, const SavedPicture &picture, const fs::path &file)
{
    // A rename would ask only the folder.
    const bool isLocked =
        access(file.c_str(), W_OK) || (fs::status(file).permissions() & fs::perms(0222)) == fs::perms::none;
    if (isLocked || image.isInReadOnlyLibrary())
        keepOriginal("The original is protected from changes.");
    if (!picture.hasAllFrames())
        keepOriginal("The original would lose all frames but its first.");
    if (!picture.hasAllRows())
        keepOriginal("Only a part of the original can be read, and the rest would be lost.");
}

void checkLooksAsSaved(IVImage &image, const SavedPicture &picture)
{
    // Nobody tells a link of the edits that were made under the file's own name.
    IVEditingManager &manager = IVEditingManager::defaultEditingManager();
    if (fs::is_symlink(image.path()) && manager.saveChanges()) {
        if (const Edits known = image.edits(); !StoredEdits::read(image.path(), known).edits.looksLike(known))
            manager.discardEdits(image.fsRef());
    }
    if (!image.edits().looksLike(picture.edits()))
        throw std::runtime_error(
            text("The picture was edited meanwhile. Please save it again.").toStdString());
}

// A new version without any attribute gets the old one's edits back, from whoever knows the file by another
// name, such as a link. So it has at least one, which says what is so anyway.
void markAsEdited(const fs::path &version, const Edits &edits)
{
    try {
        SystemAttributes::write(
            version, AttributeNames::flag, PropertyList::toBinary(edits.flagged ? "YES" : "NO"));
    } catch (const fs::filesystem_error &) { // a disk without attributes seldom has links
    }
}

void replaceOwn(IVImage &image, FileReplacement &replacement, const IPTCPreset &preset, int orientation)
{
    IVEditingManager &manager = IVEditingManager::defaultEditingManager();
    IVEditingObject &object = image.editingObject();
    Edits sidecar;
    overruleSidecar(sidecar, image.path(), orientation);
    Edits kept = object.edits();

    if (!kept.looksLike({}))
        markAsEdited(replacement.path(), kept);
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

} // namespace

void placeAlone(const UnfinishedItem &made, const fs::path &file, bool replaces)
{
    using enum FileTransfer::Existing;
    FileTransfer transfer;
    transfer.place(made, file, !replaces ? Keep : transfer.hasTrash(file.parent_path()) ? Trash : Delete);
    transfer.flush();
}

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
        checkReplaceable(image, picture, file);
        FileReplacement replacement(file);
        picture.writeInto(replacement.path(), options.progress);
        checkLooksAsSaved(image, picture);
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
