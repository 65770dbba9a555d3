#pragma once

#include "FullscreenAccessoryController.h"

class CanvasLoader;
class ImageViewCanvas;
class IVMetadataSidebarViewController;

// The panel at the right of a full screen: the metadata of a canvas's image.
class FullscreenExif : public FullscreenAccessoryController {
    Q_OBJECT
public:
    FullscreenExif(ImageViewCanvas &canvas, const CanvasLoader &loader, QWidget *window);

private:
    QSize sizeIn(QSize window) const override;
    void showEvent(QShowEvent *event) override;
    void showImage();

    const CanvasLoader &m_loader;
    IVMetadataSidebarViewController *const m_metadata;
};
