#include "browserSources.h"

#include "BrowserWindowController.h"
#include "IVBaseSpotlightDirectory.h"
#include "IVCamera.h"
#include "IVQuvLibraries.h"
#include "IVQuvNode.h"
#include "alert.h"
#include "text.h"

std::shared_ptr<IVCamera> cameraOf(const IVDirectory::DirectoryList &directories)
{
    return std::dynamic_pointer_cast<IVCamera>(directories.value(0));
}

IVDirectory::DirectoryList withSourceAlone(
    IVDirectory::DirectoryList chosen, const IVDirectory::DirectoryList &shown)
{
    if (chosen.size() < 2)
        return chosen;
    for (const auto &directory : std::as_const(chosen)) {
        // A new window shows again what the last one did.
        const bool isSearch = !shown.isEmpty() && directory->isLeaf()
            && std::dynamic_pointer_cast<IVBaseSpotlightDirectory>(directory);
        if ((isSearch || cameraOf({directory})) && !shown.contains(directory))
            return {directory};
    }
    chosen.removeIf([](const auto &directory) { return cameraOf({directory}) != nullptr; });
    return chosen;
}

// Nothing comes back from there, so Return doesn't do it.
void deleteFromCamera(IVCamera &camera, const ImageList &images, QWidget *window)
{
    const QString message = images.size() == 1
        ? text("Do you want to delete “%1” from the camera?", {images.last()->name()})
        : text("Do you want to delete %1 files from the camera?", {QLocale().toString(images.size())});
    const AlertAnswer answer = runAlert(window,
        {.message = message,
            .information = text("A camera has no Trash. This can't be undone."),
            .buttons = {text("Cancel"), text("Delete")},
            .escapeButton = 0});
    if (answer.button == 1)
        camera.requestDeleteFiles(images);
}

void addLibraryCommands(BrowserWindowController &browser)
{
    const auto shownLibrary = [&browser]() -> std::shared_ptr<LibraryDirectory> {
        return std::dynamic_pointer_cast<LibraryDirectory>(browser.imageController()->directories().value(0));
    };
    browser.addCommand("connectLibrary", [&browser] { IVQuvLibraries::shared().connectLibraries(&browser); });
    browser.addCommand(
        "disconnectLibrary", [=] { IVQuvLibraries::shared().removeCustomLibrary(*shownLibrary()); },
        [=] { return shownLibrary() != nullptr; });
}
