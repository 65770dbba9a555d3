#pragma once

#include "IVObjectsController.h"
#include "MapPins.h"

#include <stop_token>

// Keeps pins true to a list of images. A worker makes them anew after every change, so there is no index that
// could go stale; in a folder that nobody has read, they come in portions.
class PinBuilder : public QObject {
    Q_OBJECT
public:
    explicit PinBuilder(IVObjectsController &images);
    ~PinBuilder() override { m_build.request_stop(); }

    void setActive(bool isActive); // otherwise there are no pins, and nothing is read
    void setClusterZoom(std::optional<int> zoom);
    void build();

Q_SIGNALS:
    void foldersChanged(); // their pins are to come
    void built(const MapPins &pins, bool isComplete);

private:
    void imagesChanged();

    IVObjectsController &m_images;
    QList<std::weak_ptr<IVDirectory>> m_directories; // that the pins are of
    std::optional<int> m_clusterZoom;
    bool m_isActive = false;
    bool m_isBuilding = false;
    bool m_isOutdated = false; // what is being built
    std::stop_source m_build;
};
