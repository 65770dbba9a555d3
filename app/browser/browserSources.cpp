#include "browserSources.h"

#include "BrowserWindowController.h"
#include "IVBaseSpotlightDirectory.h"
#include "IVQuvLibraries.h"
#include "IVQuvNode.h"

IVDirectory::DirectoryList withSourceAlone(
    IVDirectory::DirectoryList chosen, const IVDirectory::DirectoryList &shown)
{
    if (chosen.size() < 2)
        return chosen;
    for (const auto &directory : std::as_const(chosen)) {
        // A new window shows again what the last one did.
        const bool isSearch = !shown.isEmpty() && directory->isLeaf()
            && std::dynamic_pointer_cast<IVBaseSpotlightDirectory>(directory);
        if ((isSearch || directory->isDevice()) && !shown.contains(directory))
            return {directory};
    }
    chosen.removeIf([](const auto &directory) { return directory->isDevice(); });
    return chosen;
}

bool showsDevice(const IVDirectory::DirectoryList &directories)
{
    return !directories.isEmpty() && directories.first()->isDevice();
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
