#include "ImageCell.h"

#include "IVLoadingView.h"
#include "ImageNews.h"

#include <chrono>

namespace {

// A picture that takes longer is shown as far as it has arrived.
constexpr std::chrono::milliseconds patience{1500};

} // namespace

ImageCell::ImageCell(ZoomController &zoom, QWidget *parent)
    : ImageViewCanvas(zoom, parent)
    , m_loadingView(new IVLoadingView(this))
{
    setFocusPolicy(Qt::NoFocus); // cells come and go
    setHasScrollBars(false);
    m_patience.setSingleShot(true);
    connect(&m_patience, &QTimer::timeout, this, &ImageCell::showWhatArrived);

    ImageManager &manager = ImageManager::shared();
    connect(&manager, &ImageManager::loaded, this, &ImageCell::finish);
    connect(&manager, &ImageManager::failed, this, &ImageCell::finish);
    connect(&manager, &ImageManager::loading, this, [this](const std::shared_ptr<IVImage> &image) {
        if (image == m_scheduledImage && !m_patience.isActive())
            showWhatArrived();
    });
    connect(&ImageNews::shared(), &ImageNews::lookChanged, this, [this](const QSet<KXFSRef> &files) {
        if (m_scheduledImage && files.contains(m_scheduledImage->fsRef())
            && m_scheduledImage->state() == IVImage::State::Unloaded)
            load(m_scheduledImage);
    });
}

void ImageCell::load(const std::shared_ptr<IVImage> &image)
{
    m_scheduledImage = image;
    m_request = ImageManager::shared().loadImage(image);
    if (image->state() == IVImage::State::Loaded)
        finish(image);
    else
        m_patience.start(patience);
}

void ImageCell::finish(const std::shared_ptr<IVImage> &image)
{
    if (image != m_scheduledImage)
        return;
    m_patience.stop();
    m_loadingView->hide();
    setImage(image);
}

void ImageCell::showWhatArrived()
{
    m_loadingView->show();
    const auto picture = m_scheduledImage->picture();
    setImage(picture && picture->numberOfFrames() > 0 ? m_scheduledImage : nullptr);
}
