#include "PinBuilder.h"

#include "ImageNews.h"
#include "onMainThread.h"

#include <algorithm>

#include <QDeadlineTimer>

namespace {

constexpr int readingTime = 250; // milliseconds for a portion

struct FoundPlaces {
    MapPins::Places places;
    bool isComplete = true;
};

FoundPlaces findPlaces(const ImageList &images, const std::stop_token &stop)
{
    FoundPlaces found;
    std::optional<QDeadlineTimer> reading;
    for (const auto &image : images) {
        if (stop.stop_requested())
            break;
        if (!image->hasFacts()) {
            if (!reading) {
                reading.emplace(readingTime);
            } else if (reading->hasExpired()) {
                found.isComplete = false;
                continue;
            }
        }
        if (const auto place = image->geoLocation())
            found.places.append({image, *place});
    }
    return found;
}

} // namespace

PinBuilder::PinBuilder(IVObjectsController &images)
    : m_images(images)
{
    connect(&images, &IVObjectsController::imagesChanged, this, &PinBuilder::imagesChanged);
    connect(&images, &IVObjectsController::orderChanged, this, &PinBuilder::imagesChanged);
    connect(&images, &IVObjectsController::scanStateChanged, this, &PinBuilder::imagesChanged);
    connect(&ImageNews::shared(), &ImageNews::metadataChanged, this, &PinBuilder::build);
}

void PinBuilder::setActive(bool isActive)
{
    if (std::exchange(m_isActive, isActive) == isActive)
        return;
    discard();
    imagesChanged();
}

void PinBuilder::setClusterZoom(std::optional<int> zoom)
{
    if (std::exchange(m_clusterZoom, zoom) != zoom)
        build();
}

// The pins of another folder go at once, however slow the disk of this one is.
void PinBuilder::imagesChanged()
{
    const auto &directories = m_images.directories();
    if (!std::ranges::equal(m_directories, directories, {}, &std::weak_ptr<IVDirectory>::lock)) {
        m_directories = {directories.begin(), directories.end()};
        discard();
    }
    build();
}

void PinBuilder::discard()
{
    m_build.request_stop();
    Q_EMIT built({}, false);
}

void PinBuilder::build()
{
    m_isOutdated = m_isBuilding;
    if (m_isBuilding || !m_isActive)
        return;
    m_isBuilding = true;
    m_build = {};
    m_queue.addOperation([this, images = m_images.allImages(), zoom = m_clusterZoom, build = m_build](
                             const std::stop_token &stop) mutable {
        const std::stop_callback onStop(stop, [&] { build.request_stop(); });
        const FoundPlaces found = findPlaces(images, build.get_token());
        onMainThread(this, [this, pins = MapPins(found.places, zoom), isComplete = found.isComplete] {
            m_isBuilding = false;
            const bool isLast = isComplete && !m_isOutdated;
            if (!m_build.stop_requested())
                Q_EMIT built(pins, isLast && !m_images.isBusy());
            if (!isLast)
                this->build();
        });
    });
}
