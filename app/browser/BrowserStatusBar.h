#pragma once

#include "KXView.h"

class IVObjectsController;
class KXProgressIndicator;
class QLabel;
class QSlider;

// The line below the thumbnails: it counts the images, shows that work is going on and what the last task has
// done, and has the slider of sizes.
class BrowserStatusBar : public KXView {
    Q_OBJECT
public:
    explicit BrowserStatusBar(const IVObjectsController &images);

    // From 0 to 100, and what it changes.
    void showSlider(double value, const QString &meaning);

Q_SIGNALS:
    void sliderMoved(double value); // by the user

private:
    void updateStatusBar();
    void updateProgressBar();

    const IVObjectsController &m_images;
    QLabel *const m_statusField;
    KXProgressIndicator *const m_progressIndicator;
    QLabel *const m_taskField;
    QSlider *const m_slider;
};
