#pragma once

#include "CanvasTools.h"
#include "ImageManager.h"
#include "ImageViewCanvas.h"
#include "KXViewerWindowController.h"
#include "ViewerSizing.h"

#include <filesystem>

class IVLoadingView;
class IVSidebarViewController;
class IVSplitView;
class ToolbarController;
class ViewerFullScreen;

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
    static ImageWindowController &viewerFor(const std::shared_ptr<IVImage> &image);
    void viewImage(const std::shared_ptr<IVImage> &image, IVObjectsController *list);
    void viewImage(const std::shared_ptr<IVImage> &image);
    void connectCanvas();
    void addNavigation();
    void addCommands();
    void addInspector();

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
    std::shared_ptr<IVImage> nearest(
        const std::shared_ptr<IVImage> &image, int direction, bool (*isPassed)(const IVImage &)) const;
    void stepFrameOrImage(int direction);
    void swipe(QPointF distance) override;

    // Commands
    void zoomBy(int steps, QPointF point) override;
    void startStopAnimation();
    void deleteFiles();
    void showInBrowser();
    void performEsc();
    bool isInspectorCollapsed() const;
    void switchInspector();

    // The window
    void firstShow();
    ViewerSizing::Content content() const;
    void toggleFullScreen();
    void fullScreenChanged();
    void closeEvent(QCloseEvent *event) override;

    inline static QList<ImageWindowController *> s_viewers; // the newest at the back

    ZoomController m_zoom;
    CanvasTools m_tools;
    ImageViewCanvas *const m_canvas;
    IVLoadingView *const m_loadingView;
    IVSplitView *const m_splitView;
    ToolbarController *const m_toolbar;
    ViewerFullScreen *const m_fullScreen;
    ViewerSizing *const m_sizing;
    IVSidebarViewController *m_inspector = nullptr;
    IVObjectsController *m_list = nullptr;
    std::shared_ptr<IVImage> m_scheduledImage; // asked for, and not loaded yet
    ImageManager::RequestPtr m_request;
    int m_direction = 1; // of the last step
    QTimer m_patience;
};
