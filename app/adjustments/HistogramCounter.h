#pragma once

#include "DiskQueues.h"
#include "IVHistogramData.h"
#include "IVImage.h"

#include <memory>

#include <QObject>
#include <QTimer>

// What the pane shows of a picture's light. The counts are smoothed; without a picture they are empty.
struct Histograms {
    IVHistogramData adjusted;
    IVHistogramData beforeLevels;
    IVHistogramData beforeCurve;
    // As people read them; empty where the file doesn't tell.
    QString exposureTime;
    QString aperture;
    QString iso;
};

// Counts on a worker, a few times a second at most, and always once more after the last request.
class HistogramCounter : public QObject {
    Q_OBJECT

public:
    HistogramCounter();

    // The image may be none.
    void count(const std::shared_ptr<IVImage> &image);

Q_SIGNALS:
    void counted(const Histograms &histograms);

private:
    // While no window shows the image, nobody else keeps it decoded.
    struct Reduced {
        std::shared_ptr<Picture> picture;
        Edits::Frame frame; // a crop needs more pixels
        QDateTime fileDate;
    };

    void start();
    static Reduced reduce(IVImage &image, const Reduced &kept, const std::stop_token &stop);

    std::shared_ptr<IVImage> m_image;
    Reduced m_reduced;
    QTimer m_pause;
    DiskQueues m_queues{std::chrono::seconds(2), 1, DiskQueues::Manners::Nice};
};
