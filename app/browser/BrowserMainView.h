#pragma once

#include "BrowserThumbnailController.h"
#include "KXViewController.h"
#include "WheelSteps.h"
#include "numberSettings.h"

class BrowserStatusBar;
class CanvasTools;
class IVMapViewController;
class IVSplitView;
class QStackedWidget;
class SelectedImagesView;
class ThumbnailViewOptionsWindowController;

// The middle of a browser window: thumbnails, the selected images or a map below them if the user wants that,
// and the status line.
class BrowserMainView : public KXViewController {
    Q_OBJECT
public:
    BrowserMainView(IVObjectsController &images, BrowserThumbnailController::Prepare prepareThumbnails);

    ThumbnailView &thumbnailView() const { return m_thumbnails->thumbnailView(); }
    CanvasTools &tools() const; // of the image pane
    bool isViewerExpanded() const; // the image pane
    QWidget *map() const; // once it was shown
    void addBar(QWidget *bar); // above the status line
    void addTopBar(QWidget *bar);
    // The image or the thumbnails at a point of the screen.
    void zoomBy(int steps, QPointF point);
    // Every view of thumbnails knows what lies in a direction.
    void pressInThumbnails(int key, Qt::KeyboardModifiers modifiers = {});

Q_SIGNALS:
    void selectionSettled();

private:
    using Mode = BrowserThumbnailController::Mode;

    void addCommands();
    void setMode(Mode mode);
    void setupThumbnailView();
    void makeSplitView();
    bool isMapsExpanded() const;
    void switchDetail(bool isMap);
    void configureDetailView();
    IVMapViewController *mapViewController();
    void viewerSwitched();
    void updateImageViewer();
    void showThumbnailOptions();

    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;
    bool scrollsImage(const QKeyEvent &key);
    void wheelEvent(QWheelEvent *event) override;

    void updateSlider();
    void sliderMoved(double value);
    ClampedSetting<double> &thumbnailSize() const;
    void setThumbnailSize(double size);

    IVObjectsController &m_images;
    Mode m_mode;
    BrowserThumbnailController *const m_thumbnails;
    SelectedImagesView *const m_viewer;
    IVMapViewController *m_map = nullptr; // once it was shown
    QStackedWidget *const m_detail; // one of these two
    BrowserStatusBar *const m_statusBar;
    IVSplitView *m_splitView = nullptr; // each mode has another
    ThumbnailViewOptionsWindowController *m_thumbnailOptions = nullptr; // once asked for
    WheelSteps m_wheel;
};
