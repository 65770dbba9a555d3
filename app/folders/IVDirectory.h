#pragma once

#include "FolderReader.h"
#include "KXFinderLabel.h"

#include <filesystem>
#include <memory>

#include <QIcon>
#include <QObject>
#include <QTimer>

class IVDirectoryRoot;

// A folder, or what the sidebar shows like one: volumes, places. IVDirectoryRoot makes and keeps them.
// Workers read it; everything here is called and told on the main thread.
class IVDirectory : public QObject, public std::enable_shared_from_this<IVDirectory> {
    Q_OBJECT
public:
    using State = FolderState;

    // For IVDirectoryRoot. Without a reference there is nothing on a disk to read.
    IVDirectory(IVDirectoryRoot &root, const KXFSRef &ref);
    ~IVDirectory() override;

    virtual std::filesystem::path path() const { return m_ref.path(); }
    virtual QString name() const;
    virtual QIcon icon() const;
    const KXFSRef &fsRef() const { return m_ref; }

    // The images found so far, in no order. Whoever shows them holds a scan: the folder is read and watched
    // while one lives.
    class Scan;
    std::shared_ptr<Scan> scan();
    const ImageList &images() const { return m_images; }
    State state() const { return m_state; }

    // Subfolders in display order. The first question starts the listing; directoriesChanged tells its end.
    // From then on they stay true to the disk.
    const QList<std::shared_ptr<IVDirectory>> &directories();
    bool hasDirectoryList() const { return m_hasDirectoryList; }
    virtual bool isLeaf() const { return false; }
    // Neither for a volume nor for the home folder.
    virtual bool isRenameAllowed() const;
    virtual bool isMoveToTrashAllowed() const { return isRenameAllowed(); }

    // The first question starts the reading; colorTagsChanged tells of others than were answered.
    const QList<KXColorTag> &colorTags();
    void changeColorTag(int label, KXFinderLabel::Operation operation);

    // Looks at these files or folders again, or at everything, if anybody wants to know.
    void refresh(const QuarvQueue::Names &paths = {});

Q_SIGNALS:
    void imagesChanged(const ImageList &added, const ImageList &updated, const ImageList &removed);
    void stateChanged();
    void directoriesChanged();
    void renamed(const std::filesystem::path &from);
    void colorTagsChanged();

private:
    friend class IVDirectoryRoot;
    friend class IVSpecialDirectory;

    bool isWanted() const;
    void read();
    void take(const FolderNews &news);
    void finish(State state, bool isWatched, std::chrono::milliseconds duration);
    void setState(State state);
    void setDirectories(const QList<std::shared_ptr<IVDirectory>> &directories);
    void endScan();
    void refreshColorTags();

    IVDirectoryRoot &m_root;
    const KXFSRef m_ref;
    State m_state = State::Unread;
    std::weak_ptr<Scan> m_scan;
    ImageList m_images;
    QList<std::shared_ptr<IVDirectory>> m_directories;
    bool m_wantsDirectories = false;
    bool m_hasDirectoryList = false;
    std::optional<QList<KXColorTag>> m_colorTags; // once somebody has asked
    std::stop_source m_colorTagsQuestion{std::nostopstate};

    std::shared_ptr<FolderContents> m_contents; // the reader's, while one is at work
    std::optional<std::stop_source> m_reading;
    std::optional<QuarvQueue::Names> m_changes; // for the next reading
    QTimer m_poll; // where changes can't be watched
};

std::vector<std::filesystem::path> pathsOf(const QList<std::shared_ptr<IVDirectory>> &directories);
