#pragma once

#include "FolderState.h"
#include "IVImage.h"
#include "KXFinderLabel.h"

#include <filesystem>
#include <functional>
#include <memory>
#include <vector>

#include <QIcon>
#include <QObject>

class CommandMenu;
class IVDirectoryRoot;
class QUndoCommand;
struct SidebarRequest;

// A row of the sidebar, with its images and the rows below it: a folder on a disk, a heading, a smart folder,
// a camera. Each kind answers for itself what can be done to it; unless it says so, nothing can. Everything
// here is called and told on the main thread.
class IVDirectory : public QObject, public std::enable_shared_from_this<IVDirectory> {
    Q_OBJECT
public:
    using State = FolderState;
    using DirectoryList = QList<std::shared_ptr<IVDirectory>>;
    using Paths = std::vector<std::filesystem::path>;

    // What is not on a disk has a pseudo path of its own, which begins with that of its heading.
    virtual std::filesystem::path path() const = 0;
    virtual QString name() const = 0;
    virtual QIcon icon() const { return {}; }
    virtual bool isOnDisk() const { return false; }
    // Its row stands below those of the folders in its path, and not below a source.
    virtual bool isInFolder() const { return isOnDisk(); }

    // Ends with whoever holds it.
    class Interest;

    // The images found so far, in no order. Whoever shows them holds a scan: they are read and kept true
    // while one lives.
    using Scan = Interest;
    std::shared_ptr<Scan> scan();
    const ImageList &images() const { return m_images; }
    State state() const { return m_state; }
    // Where it is Unreadable and knows better than anybody why.
    virtual QString failure() const { return {}; }
    // How many files of a list are gone.
    virtual int missingFiles() const { return 0; }

    // The rows below, in display order. The first question starts the listing; directoriesChanged tells its
    // end. Whoever shows them holds a listing: those of a folder on a disk are kept true, and count as
    // listed, only while one lives.
    using Listing = Interest;
    std::shared_ptr<Listing> listing();
    const DirectoryList &directories();
    bool hasDirectoryList() const { return m_hasDirectoryList; }
    virtual bool isLeaf() const { return false; }
    // The listed rows from this one down to that of a pseudo path. Empty when there is none.
    DirectoryList wayTo(const std::filesystem::path &path);
    // Asked of a heading. One whose rows are listed late may know more than wayTo.
    virtual std::shared_ptr<IVDirectory> directoryAtPath(const std::filesystem::path &path);

    // Looks at everything again, if anybody wants to know.
    virtual void refresh() { }

    virtual bool isRenameAllowed() const { return false; }
    virtual bool isMoveToTrashAllowed() const { return false; }
    // Pasted and dropped files, and new folders, may go to its path.
    virtual bool takesFiles() const { return false; }
    // Its images are there to be imported, and it may be unplugged at any time.
    virtual bool isDevice() const { return false; }

    // The first question starts the reading; colorTagsChanged tells of others than were answered.
    virtual QList<KXColorTag> colorTags() { return {}; }
    virtual void changeColorTag(int, KXFinderLabel::Operation) { }

    // What the sidebar leaves to a row that is not on a disk. A menu that stays empty isn't shown.
    virtual void fillMenu(CommandMenu &, const SidebarRequest &) { }
    virtual void rename(const QString &) { }
    virtual bool isMoveAllowed() const { return false; } // its row can be dragged
    // Dragged rows come to stand below this one: before the one at an index, or last for -1.
    virtual bool takesRows(const Paths &) const { return false; }
    virtual void insertRows(const Paths &, int) { }
    // A button at the end of its row, and what a click on it shows beside a point of the window: until the
    // row goes or another one is chosen.
    virtual QIcon infoIcon() const { return {}; }
    virtual QWidget *showInfo(QWidget &, const QPoint &) { return nullptr; }

Q_SIGNALS:
    void imagesChanged(const ImageList &added, const ImageList &updated, const ImageList &removed);
    void stateChanged();
    void directoriesChanged();
    void renamed(const std::filesystem::path &from);
    void colorTagsChanged();

protected:
    explicit IVDirectory(IVDirectoryRoot &root);
    IVDirectoryRoot &root() const { return m_root; }

    // A kind is told when its images or its rows are wanted, and answers with the setters, at once or later.
    // At the end of a scan the images are forgotten, and the state is Unread again.
    virtual void scanBegan() { setState(State::Complete); }
    virtual void scanEnded() { }
    virtual void listDirectories() { }
    virtual void listingEnded() { }
    bool isScanned() const { return !m_scan.expired(); }
    bool isListed() const { return !m_listing.expired(); }
    bool wantsDirectories() const { return m_wantsDirectories; }

    void changeImages(const ImageList &added, const ImageList &updated, const ImageList &removed);
    void setState(State state);
    void setDirectories(const DirectoryList &directories);
    const DirectoryList &listedDirectories() const { return m_directories; }
    void forgetDirectories(); // they are as they were, and the next question starts another listing

private:
    void endScan();

    IVDirectoryRoot &m_root;
    State m_state = State::Unread;
    std::weak_ptr<Scan> m_scan;
    std::weak_ptr<Listing> m_listing;
    ImageList m_images;
    DirectoryList m_directories;
    bool m_wantsDirectories = false;
    bool m_hasDirectoryList = false;
};

// What the entries of a row's menu may use of the sidebar that shows it.
struct SidebarRequest {
    QWidget *window = nullptr; // for questions and panels
    IVDirectory::DirectoryList directories = {}; // the row, or all selected ones if it is one of them
    IVDirectory::DirectoryList selected = {};
    // Selects a row as soon as it is known, and lets the user type its name.
    std::function<void(const std::shared_ptr<IVDirectory> &directory)> edit = {};
    // The same for a row that is not new: its settings stay closed.
    std::function<void(const std::shared_ptr<IVDirectory> &directory)> rename = {};
    // Carries out a step, which can be undone then.
    std::function<void(std::unique_ptr<QUndoCommand> step)> perform = {};
};

std::vector<std::filesystem::path> pathsOf(const QList<std::shared_ptr<IVDirectory>> &directories);
