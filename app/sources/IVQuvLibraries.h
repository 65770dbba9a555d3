#pragma once

#include "IVSpecialDirectory.h"
#include "PathSetting.h"
#include "SharedObject.h"

class LibraryDirectory;
class PhotoLibrary;

// The heading of the photo libraries that the user has connected. They are remembered, and not read until
// they are looked at.
class IVQuvLibraries : public IVSpecialDirectory, public SharedObject<IVQuvLibraries> {
public:
    // Adds it to the root.
    static std::shared_ptr<IVQuvLibraries> libraries(IVDirectoryRoot &root);
    explicit IVQuvLibraries(IVDirectoryRoot &root);

    // Asks the user for them.
    void connectLibraries(QWidget *window);
    // In the background. Says why, when one is refused.
    void addCustomLibrary(const std::filesystem::path &chosen, QWidget *window);
    // The row of the library that a directory belongs to, if any.
    std::shared_ptr<LibraryDirectory> libraryOf(const std::filesystem::path &path) const;
    void removeCustomLibrary(LibraryDirectory &library);

    std::shared_ptr<IVDirectory> directoryAtPath(const std::filesystem::path &path) override;
    void fillMenu(CommandMenu &menu, const SidebarRequest &request) override;
    void refresh() override;

private:
    void listDirectories() override;
    void remember(const PhotoLibrary &library);
    std::shared_ptr<LibraryDirectory> rowOf(const PhotoLibrary &library);

    Setting<QVariantList> m_customParsers{"customParsers"};
    PathListSetting m_unregistered{"unregisteredLibraries"};
};
