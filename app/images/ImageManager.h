#pragma once

#include "IVImage.h"

#include <QObject>

// Loads whole pictures for windows, the last one asked for first. A picture stays in memory as long as its
// request, or anybody who draws it, lives.
class ImageManager : public QObject {
    Q_OBJECT
public:
    class Request;
    using RequestPtr = std::shared_ptr<Request>;

    static ImageManager &shared();

    // Main thread only. Dropping the request ends the load or lets the picture go.
    RequestPtr loadImage(const std::shared_ptr<IVImage> &image);
    // The same behind all others, for the neighbours of the picture on screen.
    RequestPtr preloadImage(const std::shared_ptr<IVImage> &image);

Q_SIGNALS:
    void loading(const std::shared_ptr<IVImage> &image); // a part of it can be drawn
    void loaded(const std::shared_ptr<IVImage> &image);
    void failed(const std::shared_ptr<IVImage> &image);
    void busyChanged(bool busy);
};
