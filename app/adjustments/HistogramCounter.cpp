#include "HistogramCounter.h"

#include "ImageProperties.h"
#include "onMainThread.h"
#include "shownText.h"

#include <chrono>

#include <QPointer>

namespace {

constexpr std::chrono::milliseconds countingPause{200};

IVHistogramData histogramOf(const Picture &picture, const Edits &edits, FilterKind kind, std::stop_token stop)
{
    // The scale chooses the pixels that are read: never those of the whole picture.
    const PictureGeometry whole = pictureGeometry(picture.frameSize(0), 1, edits.frame(0));
    const RenderImage image =
        picture.renderImage(0, edits, whole.scaleToFit(IVHistogramData::countedSize, false), kind);
    if (!image.source)
        return {};
    IVHistogramData data(image, stop);
    data.smoothHistogram();
    return data;
}

Histograms histogramsOf(const IVImage &image, const Picture *picture, const std::stop_token &stop)
{
    Histograms result;
    const auto property = [&image](
                              const char *key) { return shownText(image.propertyForName(key).toString()); };
    result.exposureTime = property("Exif.Exif.ExposureTime");
    result.aperture = property(IVImageAperturePropKey);
    result.iso = property("Exif.Exif.ISOSpeedRatings");
    if (!picture || picture->numberOfFrames() == 0)
        return result;
    const Edits edits = image.knownEdits();
    const auto count = [&](FilterKind kind) { return histogramOf(*picture, edits, kind, stop); };
    result.adjusted = count(FilterKind::Full);
    result.beforeLevels = edits.filters ? count(FilterKind::BeforeLevels) : result.adjusted;
    result.beforeCurve = edits.filters ? count(FilterKind::BeforeCurve) : result.adjusted;
    return result;
}

} // namespace

HistogramCounter::HistogramCounter()
{
    m_pause.setSingleShot(true);
    m_pause.setInterval(countingPause);
    connect(&m_pause, &QTimer::timeout, this, &HistogramCounter::start);
}

void HistogramCounter::count(const std::shared_ptr<IVImage> &image)
{
    if (image != m_image) {
        m_queues.cancelAllOperations();
        m_reduced = {};
        m_image = image;
    }
    if (!image)
        Q_EMIT counted({});
    else if (!m_pause.isActive())
        m_pause.start();
}

void HistogramCounter::start()
{
    if (!m_image)
        return;
    if (m_image->state() == IVImage::State::Loading) // it won't be long
        return m_pause.start();
    RAOperationQueue &queue = m_queues.queueOf(m_image->fsRef().identity().device);
    queue.cancelWaitingOperations();
    queue.addOperation([self = QPointer(this), image = m_image, kept = m_reduced](
                           const std::stop_token &stop) {
        const auto whole = image->picture();
        const bool isWhole = whole && whole->isComplete();
        const Reduced reduced = isWhole ? Reduced() : reduce(*image, kept, stop);
        const Histograms histograms = histogramsOf(*image, (isWhole ? whole : reduced.picture).get(), stop);
        onMainThread([=] {
            if (!self || image != self->m_image || stop.stop_requested())
                return;
            self->m_reduced = reduced;
            Q_EMIT self->counted(histograms);
        });
    });
}

HistogramCounter::Reduced HistogramCounter::reduce(
    IVImage &image, const Reduced &kept, const std::stop_token &stop)
{
    Reduced reduced{nullptr, image.knownEdits().frame(0), image.fileDate()};
    const bool isKept = kept.picture && kept.frame == reduced.frame && kept.fileDate == reduced.fileDate;
    reduced.picture = isKept ? kept.picture : image.load(IVHistogramData::countedSize, stop);
    return reduced;
}
