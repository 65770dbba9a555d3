#pragma once

#include "IVListDirectory.h"
#include "PhotoLibrary.h"

// The row of an album of a photo library. Its pictures stay where and what they are.
class IVQuvNode : public IVListDirectory {
public:
    // The paths of all albums lie right below their library's, wherever their rows stand.
    IVQuvNode(
        IVDirectoryRoot &root, std::filesystem::path library, const std::string &identifier, QString name);

    std::filesystem::path path() const override { return m_path; }
    QString name() const override { return m_name; }
    QIcon icon() const override;
    void fillMenu(CommandMenu &menu, const SidebarRequest &request) override;
    int missingFiles() const override;

    // The rows of albums that are still there stay the same.
    void setAlbum(const LibraryAlbum &album);
    // It is gone, with all below it, though a window may still show it.
    void forgetPictures();

protected:
    bool hasAlbum() const { return m_albumFiles.has_value(); }
    void scanBegan() override;

private:
    void describe(FolderReader::Task &task) override;

    const std::filesystem::path m_library;
    const std::filesystem::path m_path;
    QString m_name;
    std::optional<std::vector<std::string>> m_albumFiles; // none until the library was read
};

// The row of a library itself, which is read when its pictures or albums are first wanted.
class LibraryDirectory : public IVQuvNode {
public:
    LibraryDirectory(IVDirectoryRoot &root, const std::filesystem::path &heading, PhotoLibrary library);

    const PhotoLibrary &library() const { return m_photoLibrary; }
    QIcon icon() const override;
    void fillMenu(CommandMenu &menu, const SidebarRequest &request) override;
    void refresh() override;
    QString failure() const override { return m_failure; }

    std::function<void()> disconnectLibrary;

private:
    void scanBegan() override;
    void listDirectories() override { readLibrary(); }
    void readLibrary();

    const PhotoLibrary m_photoLibrary;
    bool m_isReadingLibrary = false;
    QString m_failure; // of the last reading
};

// What a reading came to.
struct LibraryReading {
    static LibraryReading of(const PhotoLibrary &library); // waits for the disk

    std::shared_ptr<const LibraryAlbum> top;
    QString failure; // why there is none
};
