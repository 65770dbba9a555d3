#pragma once

#include "ImageManager.h"
#include "ImageViewCanvas.h"
#include "KXViewerWindowController.h"
#include "Setting.h"
#include "WheelSteps.h"

#include <filesystem>

class IVLoadingView;
class IVSidebarViewController;
class IVSplitView;
class ToolbarController;

// A viewer window: shows one image of a list, in a window of its size or in full screen, and steps through
// the list.
class ImageWindowController : public KXViewerWindowController {
    Q_OBJECT
public:
    // These open a viewer, or turn the last one to the image if the user wants only one. A file is shown
    // among those of its folder; none when there is no such file.
    static ImageWindowController *viewerWithPath(const std::filesystem::path &path);
    // The viewer's list goes along with the one that the image was chosen from.
    static ImageWindowController *viewerWithImage(
        const std::shared_ptr<IVImage> &image, IVObjectsController &list);
    static const QList<ImageWindowController *> &viewers() { return s_viewers; } // the newest last
    // Opens a browser on an image, unless there is one. The browser's owner sets it.
    inline static std::function<void(const std::shared_ptr<IVImage> &)> openBrowser;

    ~ImageWindowController() override;

    // The one on screen: while the next one loads, that is still the last one.
    const std::shared_ptr<IVImage> &image() const { return m_canvas->image(); }
    IVObjectsController *imageController() const override { return m_list; }
    ImageList commandImages() const override;

private:
    ImageWindowController();
    static ImageWindowController &viewer();
    void viewImage(const std::shared_ptr<IVImage> &image, IVObjectsController *list);
    void viewImage(const std::shared_ptr<IVImage> &image);
    void addCommands();
    void addInspector();
    void addToolbar();

    // Loading
    void imageLoaded(const std::shared_ptr<IVImage> &image);
    void imageFailed(const std::shared_ptr<IVImage> &image);
    void startProgressiveDisplay();
    void showWhatArrived(const std::shared_ptr<IVImage> &image);
    void imageDisplayed();
    // In a new window, the one on its way.
    const std::shared_ptr<IVImage> &visibleImage() const;
    void updateWindowTitle();
    void selectionDidChange();
    void imagesChanged(const ImageList &updated, const ImageList &removed);

    // Navigation
    bool canStep(int steps) const;
    void step(int steps);
    void stepFrame(int steps);
    void moveUp();
    void moveDown();
    void startStopAnimation();
    void showInBrowser();
    void closeWindow() { close(); }
    void toggleFullScreen();

    // The window's size
    void firstShow();
    void adjustWindowSize();
    void fitWindow(QSize canvas);
    void fitWindowToImage();
    void fitWindowToZoom();
    QSize pictureSize() const;
    QSize barSize() const;
    QRect availableSpace() const;

    bool event(QEvent *event) override;
    void changeEvent(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void zoomBy(int steps, QPointF point) override;
    void swipe(QPointF distance) override;

    inline static QList<ImageWindowController *> s_viewers; // the newest at the back
    // Of the desktop's frame around a window: a guess until one is shown.
    inline static QMargins s_margins{0, 24, 0, 0};

    ZoomController m_zoom;
    ImageViewCanvas *const m_canvas;
    IVLoadingView *const m_loadingView;
    IVSplitView *const m_splitView;
    IVSidebarViewController *m_inspector = nullptr; // none while there are no panels
    ToolbarController *m_toolbar = nullptr;
    IVObjectsController *m_list = nullptr;
    std::shared_ptr<IVImage> m_scheduledImage; // asked for, and not loaded yet
    ImageManager::RequestPtr m_request;
    int m_direction = 1; // of the last step
    QTimer m_patience;
    WheelSteps m_wheel;
    quint64 m_lastTurn = 0; // of the wheel, to another image; milliseconds
    quint64 m_firstTurn = 0; // of those that followed each other closely
    bool m_mustAdjust = false; // the window, once it leaves full screen
    Setting<QByteArray> m_savedFrame{"ImageViewer"};
};
