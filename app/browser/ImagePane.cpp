#include "ImagePane.h"

#include <QVBoxLayout>

ImagePane::ImagePane(QWidget *parent)
    : KXViewController(parent)
    , m_canvas(new ImageViewCanvas(m_zoom))
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(m_canvas);
    m_zoom.setMode(ZoomController::Mode::Fit);
    m_zoom.addCommands(*this);
    connect(&ImageManager::shared(), &ImageManager::loaded, this, &ImagePane::loaded);
    connect(&ImageManager::shared(), &ImageManager::failed, this, &ImagePane::loaded);
}

void ImagePane::setImage(const std::shared_ptr<IVImage> &image)
{
    if (image == m_image && (!image || image->state() != IVImage::State::Unloaded))
        return;
    m_image = image;
    m_request = image ? ImageManager::shared().loadImage(image) : nullptr;
    if (!image || image->state() == IVImage::State::Loaded || image->state() == IVImage::State::Failed)
        loaded(image);
}

void ImagePane::loaded(const std::shared_ptr<IVImage> &image)
{
    if (image == m_image)
        m_canvas->setImage(image);
}
