#include "PinBuilder.h"

#include "IVDirectoryRoot.h"
#include "ImageNews.h"
#include "readFacts.h"

#include <algorithm>

namespace {

constexpr std::chrono::milliseconds readingTime{250}; // for a portion

struct FoundPins {
    MapPins pins;
    bool isComplete = true;
};

FoundPins findPins(const ImageList &images, std::optional<int> clusterZoom, const std::stop_token &stop)
{
    ImageList unread;
    std::ranges::copy_if(
        images, std::back_inserter(unread), [](const auto &image) { return !image->hasFacts(); });
    const ImageList read = readFacts(unread, IVDirectoryRoot::sharedRoot().crew(), readingTime, stop);
    MapPins::Places places;
    for (const auto &image : images) {
        if (const auto place = image->hasFacts() ? image->geoLocation() : std::nullopt)
            places.append({image, *place});
    }
    return {{places, clusterZoom}, read.size() == unread.size()};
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
    Q_EMIT built({}, false);
    imagesChanged();
}

void PinBuilder::setClusterZoom(std::optional<int> zoom)
{
    if (std::exchange(m_clusterZoom, zoom) != zoom)
        build();
}

// The pins of another folder go at once, and its build is not waited for: its disk may never answer.
void PinBuilder::imagesChanged()
{
    const auto &directories = m_images.directories();
    if (!std::ranges::equal(m_directories, directories, {}, &std::weak_ptr<IVDirectory>::lock)) {
        m_directories = {directories.begin(), directories.end()};
        m_build.request_stop();
        m_isBuilding = false;
        Q_EMIT foldersChanged();
        Q_EMIT built({}, false);
    }
    build();
}

void PinBuilder::build()
{
    m_isOutdated = m_isBuilding;
    if (m_isBuilding || !m_isActive)
        return;
    m_isBuilding = true;
    const ImageList images = m_images.allImages();
    m_build = IVDirectoryRoot::sharedRoot().ask(
        images.isEmpty() ? "/" : images.first()->path(), this,
        [images, zoom = m_clusterZoom](const std::stop_token &stop) { return findPins(images, zoom, stop); },
        [this](const FoundPins &found) {
            m_isBuilding = false;
            const bool isLast = found.isComplete && !m_isOutdated;
            if (m_isActive)
                Q_EMIT built(found.pins, isLast && !m_images.isBusy());
            if (!isLast)
                build();
        });
}
