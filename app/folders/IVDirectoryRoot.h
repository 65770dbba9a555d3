#pragma once

#include "IVSpecialDirectory.h"
#include "RAOperationQueue.h"
#include "SharedObject.h"

// Owns the folders that the program knows, one object a path, and the roots of the sidebar. Made after
// VolumeTable, BrowserPrefs, IVEditingManager and ImageManager.
class IVDirectoryRoot : public QObject, public SharedObject<IVDirectoryRoot> {
    Q_OBJECT
public:
    IVDirectoryRoot();
    ~IVDirectoryRoot() override;
    static IVDirectoryRoot &sharedRoot() { return shared(); }

    // The folder at a path, or the folder of the file there. None when nothing is there.
    std::shared_ptr<IVDirectory> directoryAtPath(const std::filesystem::path &path);

    // In the order of the sidebar: volumes, places.
    QList<std::shared_ptr<IVDirectory>> directories() const;
    std::shared_ptr<IVDirectory> standardDirectories() const { return m_places; } // the places
    std::shared_ptr<IVDirectory> volumes() const { return m_volumes; }
    // The entry of the sidebar that a path belongs under: the innermost place, else its volume.
    std::shared_ptr<IVDirectory> directoryWithPrefixPath(const std::filesystem::path &path) const;

    // Files that can't be decoded, until they change.
    void registerFailedImages(const ImageList &images);
    const QSet<KXFSRef> &allFailedImages() const { return m_failed; }

    // For work that waits for disks: nobody waits for its end when the program quits.
    RAOperationQueue &readers() { return *m_queue; }
    // Frees on a worker what would hold up the main thread.
    template <typename T> void discard(T &&old)
    {
        m_queue->addOperation([old = std::make_shared<T>(std::move(old))](std::stop_token) {});
    }

Q_SIGNALS:
    // All images of a folder are known: what is stored for others is of no use any more.
    void scanEnded(const std::shared_ptr<IVDirectory> &directory);
    void failedImagesChanged(const QSet<KXFSRef> &files);

private:
    friend class IVDirectory;
    using DirectoryList = QList<std::shared_ptr<IVDirectory>>;

    KXFSRef folderAtPath(const std::filesystem::path &path);
    std::shared_ptr<IVDirectory> directoryOf(const KXFSRef &folder);
    DirectoryList directoriesOf(const QList<KXFSRef> &folders);
    DirectoryList userPlaces();
    DirectoryList mountedVolumes();
    void volumesChanged();
    void refreshAll();
    void moved(const std::filesystem::path &from, const std::filesystem::path &to);

    std::unique_ptr<QuarvQueue> m_watcher;
    std::unique_ptr<RAOperationQueue> m_queue;
    QHash<KXFSRef, std::shared_ptr<IVDirectory>> m_directories;
    std::shared_ptr<IVSpecialDirectory> m_places;
    std::shared_ptr<IVSpecialDirectory> m_volumes;
    QSet<KXFSRef> m_failed;
};
