#pragma once

#include "CanvasLoader.h"
#include "CanvasTools.h"
#include "ImageViewCanvas.h"
#include "KXViewerWindowController.h"
#include "ViewerSizing.h"

#include <array>
#include <filesystem>
#include <functional>

#include <QPointer>

class IVSidebarViewController;
class IVSplitView;
class IVThumbnailCollectionController;
class ToolbarController;
class ViewerFullScreen;
class ViewerSlideshow;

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
    // Shows the first of some images of the list, and steps through them in the order given.
    static ImageWindowController *viewerWithImages(const ImageList &images, IVObjectsController &list);
    // The same for a slideshow of the list, which has images. Of its selected ones only, if they are several.
    static ImageWindowController *viewerWithSlideshow(IVObjectsController &list, bool isOfSelection);
    static const QList<ImageWindowController *> &viewers() { return s_viewers; } // the newest last

    // Opens what is dropped on a viewer. Whoever knows how files come into windows sets it.
    inline static std::function<void(const std::vector<std::filesystem::path> &files)> openFiles;

    ~ImageWindowController() override;

    // The one on screen: while the next one loads, that is still the last one.
    const std::shared_ptr<IVImage> &image() const { return m_canvas->image(); }
    // The same, but in a new window the one on its way.
    const std::shared_ptr<IVImage> &visibleImage() const { return m_loader->visibleImage(); }
    IVObjectsController *imageController() const override { return m_loader->list(); }
    CanvasTools &tools() override { return m_tools; }
    ImageList commandImages() const override;
    ImageList markedImages() const override;

private:
    ImageWindowController();
    static ImageWindowController *viewerWith(const std::shared_ptr<IVImage> &image,
        IVObjectsController *source, const std::function<IVObjectsController *(QObject &viewer)> &makeList);
    static ImageWindowController &viewerToUse();
    void viewImage(const std::shared_ptr<IVImage> &image, IVObjectsController *list);
    void connectCanvas();
    void addNavigation();
    void addCommands();
    void addPlaying();
    void addInspector();

    void imageDisplayed();
    void updateWindowTitle();
    void attachFramesSidebar();
    int frameInSight() const override;

    // Commands
    void swipe(QPointF distance) override;
    void zoomBy(int steps, QPointF point) override;
    void startStopAnimation();
    void deleteFiles();
    void showInBrowser();
    void performEsc();
    void activateSource();
    bool isInspectorCollapsed() const;
    void showInspector();
    void inspectImage();
    void switchInspector();

    // The window
    void firstShow();
    ViewerSizing::Content content() const;
    void toggleFullScreen();
    void fullScreenChanged();
    void closeWithoutImage();
    void closeEvent(QCloseEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dropEvent(QDropEvent *event) override;

    inline static QList<ImageWindowController *> s_viewers; // the newest at the back

    ZoomController m_zoom;
    CanvasTools m_tools;
    ImageViewCanvas *const m_canvas;
    CanvasLoader *const m_loader;
    IVSplitView *const m_splitView;
    ToolbarController *const m_toolbar;
    ViewerFullScreen *const m_fullScreen;
    ViewerSizing *const m_sizing;
    ViewerSlideshow *const m_slideshow;
    bool m_opensInFullScreen;
    QPointer<IVObjectsController> m_source; // the list that the image was chosen from, if any
    IVSidebarViewController *m_inspector = nullptr;
    QPointer<QWidget> m_field; // had the cursor when full screen began, with the same image
    std::array<IVThumbnailCollectionController *, 2> m_frameLists{}; // of pictures, of documents
};
