#pragma once

#include "CrashReporter.h"
#include "FolderHistory.h"
#include "IVObjectsController.h"
#include "KXViewerWindowController.h"
#include "Setting.h"

#include <optional>

#include <QPointer>
#include <QTimer>

class BrowserImport;
class BrowserMainView;
class BrowserOutlineView;
class IVSidebarViewController;
class PreviewPanel;
class IVSplitView;
class SearchField;
class ThumbnailView;

// A browser window: folders on the left, their images in the middle.
class BrowserWindowController : public KXViewerWindowController {
    Q_OBJECT
public:
    using DirectoryList = QList<std::shared_ptr<IVDirectory>>;

    explicit BrowserWindowController(const DirectoryList &directories);
    ~BrowserWindowController() override;
    // The one used last, if any is open.
    static BrowserWindowController *currentBrowser();

    IVObjectsController *imageController() const override { return m_images; }
    CanvasTools &tools() override;
    ThumbnailView &thumbnailView() const;
    // Shows the images of these folders, and the folders in the sidebar.
    void selectDirectories(const DirectoryList &directories);
    // The first of them, where files go that come to the window. Empty when it takes none.
    std::filesystem::path folder() const;
    // To be told by whoever removes a folder: its windows go to the one above.
    static void folderRemoved(const std::filesystem::path &folder);
    // As soon as the folder's images are known.
    void selectImage(const std::shared_ptr<IVImage> &image);
    // Whether the user compares the selected images.
    bool showsSideBySide() const;

private:
    void addCommands();
    void addToolbar();
    void addInspector();
    void followSidebar();
    void followImages();
    void followNames();

    void showDirectories(const DirectoryList &directories);
    void leaveFolder(const std::filesystem::path &from, const std::filesystem::path &to);
    void followOpening();
    void setImportViewHidden(bool isHidden);
    void updateInitialPath() const;
    void updateWindowTitle();
    void showGoToFolderSheet();
    void refreshViews();

    void prepareThumbnails(ThumbnailView &thumbnails);
    void fillThumbnailMenu(CommandMenu &menu);
    void openImage();
    void openImages();
    void nameFolder(const std::filesystem::path &folder);
    void previewAction();

    void restoreLayout();
    void saveFrame();
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

    bool focusNextPrevChild(bool isNext) override;
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;
    void zoomBy(int steps, QPointF point) override;
    void swipe(QPointF distance) override;

    inline static QList<BrowserWindowController *> s_viewers; // the one used last at the back

    IVObjectsController *const m_images;
    IVSplitView *const m_splitView;
    BrowserOutlineView *const m_sidebar;
    BrowserMainView *const m_mainView;
    IVSidebarViewController *m_inspector = nullptr;
    BrowserImport *m_import = nullptr; // once a camera was shown
    SearchField *m_searchField = nullptr;
    QPointer<PreviewPanel> m_previewPanel;
    std::shared_ptr<IVImage> m_imageToSelect; // until it is known
    FolderHistory m_history;
    std::optional<CrashReporter::Opening> m_opening;
    QTimer m_openingEnds;
    Setting<QByteArray> m_savedFrame{"BrowserWindow"};
};
