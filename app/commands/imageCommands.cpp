#include "imageCommands.h"

#include "CommandTarget.h"
#include "imageEdits.h"
#include "text.h"

#include <algorithm>

namespace {

auto adderTo(
    CommandTarget &target, const std::function<ImageList()> &images, const std::function<bool()> &hasFiles)
{
    return [=, &target](const QString &name, auto edit) -> Command & {
        return target.addCommand(
            name, [=] { edit(images()); }, hasFiles);
    };
}

} // namespace

void addImageCommands(
    CommandTarget &target, const std::function<ImageList()> &images, const std::function<bool()> &hasFiles)
{
    const auto add = adderTo(target, images, hasFiles);
    add("rotateLeft", imageEdits::rotateLeft);
    add("rotateRight", imageEdits::rotateRight);
    add("flipVertical", imageEdits::flipVertical);
    add("flipHorizontal", imageEdits::flipHorizontal);
    add("discardEditingChanges", imageEdits::discardEditingChanges);
}

void addMarkCommands(CommandTarget &target, const std::function<ImageList()> &images)
{
    const auto add = adderTo(target, images, [=] { return areOnDisk(images()); });
    const auto onAll = [=](auto hasMark) {
        return [=] {
            const ImageList marked = images();
            return !marked.isEmpty() && imageEdits::areReadAtOnce(marked)
                && std::ranges::all_of(
                    marked, [=](const auto &image) { return hasMark(image->knownEdits()); });
        };
    };
    add("discardIPTCMetadata", imageEdits::discardIPTCMetadata);
    for (int rating = 0; rating <= 5; ++rating) {
        add("setRating" + QString::number(rating), [=](const ImageList &images) {
            imageEdits::setRating(images, rating);
        }).checked = onAll([=](const Edits &edits) { return edits.rating == rating; });
    }
    add("increaseRating", [](const ImageList &images) { imageEdits::changeRating(images, 1); });
    add("decreaseRating", [](const ImageList &images) { imageEdits::changeRating(images, -1); });
    add("switchFlag", imageEdits::switchFlag).title = [=] {
        if (!imageEdits::areReadAtOnce(images()))
            return text("Flag or Unflag");
        return imageEdits::isAnyFlagged(images()) ? text("Unflag") : text("Flag");
    };

    for (int label = 0; label <= KXFinderLabel::count; ++label) {
        Command &command = add("switchLabel" + QString::number(label), [=](const ImageList &images) {
            imageEdits::changeFinderLabel(images, label, KXFinderLabel::Operation::Toggle);
        });
        if (label > 0)
            command.checked =
                onAll([=](const Edits &edits) { return KXFinderLabel::containsLabel(edits.tags, label); });
    }
}
