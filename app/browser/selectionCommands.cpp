#include "selectionCommands.h"

#include "CommandTarget.h"
#include "IVObjectsController.h"
#include "awaitAllImages.h"

void addSelectionCommands(
    CommandTarget &target, IVObjectsController &images, const std::function<void()> &reveal)
{
    target.addCommand("deselectAll", [&images] { images.clearSelection(); });
    target.addCommand(
        "reduceSelection", [&images] { images.selectImages({images.selectedImage()}); },
        [&images] { return images.selectedImages().size() > 1; });

    const auto addRevealing = [&](const QString &name, void (IVObjectsController::*select)()) {
        target.addCommand(name, [=, &images] {
            if (!awaitAllImages(images))
                return;
            (images.*select)();
            reveal();
        });
    };
    addRevealing("selectToBeginning", &IVObjectsController::selectToBeginning);
    addRevealing("selectToEnd", &IVObjectsController::selectToEnd);
    addRevealing("invertSelection", &IVObjectsController::invertSelection);
    const auto addStep = [&](const QString &name, int steps) {
        const auto next = [=, &images] { return images.neighbourOf(images.selectedImage(), steps); };
        const auto step = [=, &images] {
            images.selectImages({next()});
            reveal();
        };
        target.addCommand(name, step, [=, &images] { return next() && next() != images.selectedImage(); });
    };
    addStep("prevImage", -1);
    addStep("nextImage", 1);
    target.addCommand("selectFlagged", [reveal, &images] {
        if (awaitAllImages(images))
            images.selectFlagged(reveal);
    });
}
