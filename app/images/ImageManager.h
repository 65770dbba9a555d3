#pragma once

#include "DiskQueues.h"
#include "IVImage.h"
#include "PictureTiles.h"
#include "RecyclerManager.h"
#include "SharedObject.h"

#include <map>
#include <mutex>
#include <vector>

#include <QObject>
#include <QTimer>

struct MovieStage;

// Loads whole pictures for windows, the last one asked for first. A picture stays in memory as long as its
// request, or anybody who draws it, lives. Made, used and destroyed on the main thread.
class ImageManager : public QObject, public SharedObject<ImageManager> {
    Q_OBJECT
public:
    class Request;
    using RequestPtr = std::shared_ptr<Request>;

    ImageManager();
    ~ImageManager() override;

    // Dropping the request ends the load or lets the picture go. Nothing is told of an image that is loaded
    // already: ask its state.
    RequestPtr loadImage(const std::shared_ptr<IVImage> &image);
    // The same behind all others, for the neighbours of the picture on screen.
    RequestPtr preloadImage(const std::shared_ptr<IVImage> &image);
    // The same at once and side by side, for the pictures that somebody in a hurry will ask for next.
    RequestPtr loadImageAhead(const std::shared_ptr<IVImage> &image);
    // How many of those the processors and the memory allow, if they are as large as the last picture.
    int roomAhead() const;

    // For the drawables of all views.
    const std::shared_ptr<TileStore> &tileStore() const { return m_tileStore; }
    const std::shared_ptr<MovieStage> &movieStage();

Q_SIGNALS:
    void loading(const std::shared_ptr<IVImage> &image); // it takes a while, and a part can be drawn
    void loaded(const std::shared_ptr<IVImage> &image);
    void failed(const std::shared_ptr<IVImage> &image);
    void busyChanged(bool busy); // somebody waits for a picture

private:
    struct Job;
    using JobPtr = std::shared_ptr<Job>;
    enum class Need { Neighbour, Ahead, Urgent };
    static constexpr int mostAhead = 4;
    // The second one takes over while a neighbour, or a picture that nobody wants any more, is still loading.
    static constexpr int mostUrgent = 2;

    RequestPtr request(const std::shared_ptr<IVImage> &image);
    void start(const RequestPtr &request, Need need);
    void finish(const RequestPtr &request, const std::shared_ptr<Picture> &picture);
    void forget(const Request &request);
    void loadRawAnew();
    void tellWhatCanBeDrawn();
    void updateBusy();

    // These run on the workers.
    void loadWaiting(uint64_t disk);
    JobPtr takeNext(uint64_t disk);
    void load(const Job &job);

    RecyclerManager m_recycler;
    const std::shared_ptr<TileStore> m_tileStore = std::make_shared<TileStore>();
    std::shared_ptr<MovieStage> m_movieStage; // from the first movie on
    std::map<const IVImage *, std::weak_ptr<Request>> m_requests;
    bool m_isBusy = false;
    QSize m_lastSize;
    QTimer m_progress;

    std::mutex m_mutex; // guards the jobs
    std::vector<JobPtr> m_waiting; // the newest at the back
    std::vector<JobPtr> m_running;
    DiskQueues m_queues; // last, since its work uses the others
};
