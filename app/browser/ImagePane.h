#pragma once

#include "ImageManager.h"
#include "ImageViewCanvas.h"
#include "KXViewController.h"

// Shows the selected image beside the thumbnails.
class ImagePane : public KXViewController {
    Q_OBJECT
public:
    explicit ImagePane(QWidget *parent = nullptr);

    // None clears it. The last image stays until this one is loaded.
    void setImage(const std::shared_ptr<IVImage> &image);
    ZoomController &zoomController() { return m_zoom; }

private:
    void loaded(const std::shared_ptr<IVImage> &image);

    ZoomController m_zoom;
    ImageViewCanvas *const m_canvas;
    std::shared_ptr<IVImage> m_image;
    ImageManager::RequestPtr m_request;
};
