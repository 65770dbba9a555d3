#pragma once

#include "KXViewController.h"
#include "Setting.h"
#include "ThumbnailView.h"
#include "WheelSteps.h"

class IVImageCollectionController;
class IVSplitView;
class KXProgressIndicator;
class QLabel;
class QSlider;
class ThumbnailViewOptionsWindowController;

// The middle of a browser window: thumbnails, the selected image below them if the user wants it, and a line
// that counts.
class BrowserMainView : public KXViewController {
    Q_OBJECT
public:
    enum Mode { Icons, Strip, List }; // as the settings have them

    // Every view of thumbnails is given to the owner, who says what it opens and takes.
    BrowserMainView(IVObjectsController &images, std::function<void(ThumbnailView &)> prepareThumbnails);

    ThumbnailView &thumbnailView() const { return *m_thumbnails; }
    // The image or the thumbnails at a point of the screen.
    void zoomBy(int steps, QPointF point);

private:
    void wheelEvent(QWheelEvent *event) override;
    bool isViewerShown() const;
    void addCommands();
    void setMode(Mode mode);
    void showThumbnails();
    void showThumbnailOptions();
    void updateImagePane();

    QWidget *makeStatusBar();
    void imagesChanged();
    void updateStatusBar();
    bool isReading() const;
    QString message() const;

    void updateSlider();
    void sliderMoved(int value);
    Setting<double> &sizeSetting() const;
    void zoomThumbnails(double difference);

    IVObjectsController &m_images;
    const std::function<void(ThumbnailView &)> m_prepareThumbnails;
    Mode m_mode;
    IVSplitView *m_splitView = nullptr;
    ThumbnailView *m_thumbnails = nullptr;
    IVImageCollectionController *const m_imagePane;
    QLabel *m_message = nullptr; // in place of thumbnails
    ThumbnailViewOptionsWindowController *m_thumbnailOptions = nullptr; // once asked for

    KXProgressIndicator *m_progressIndicator = nullptr;
    QLabel *m_statusField = nullptr;
    QSlider *m_slider = nullptr;
    WheelSteps m_wheel;
};
