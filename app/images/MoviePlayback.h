#pragma once

#include "DiskQueues.h"
#include "KXFSRef.h"
#include "PictureGeometry.h"
#include "SleepInhibitor.h"
#include "documentMessages.h"

#include <chrono>
#include <memory>
#include <optional>

#include <QImage>
#include <QObject>
#include <QTimer>
#include <QVideoFrame>

class CameraCopy;
class CameraItem;
class MediaPlayer;
class MovieFrameConverter;
class MoviePlayback;
class QPainter;

// What the movies of all views share. There is one player, since ending one blocks, and so two movies are
// never heard at once.
struct MovieStage {
    MovieStage();
    ~MovieStage();

    std::unique_ptr<MediaPlayer> player; // from the first movie on
    MoviePlayback *user = nullptr;
    DiskQueues openers;
    std::unique_ptr<MovieFrameConverter> converter; // the drawer's, from the first frame on
    RAOperationQueue drawer{1};
};

// One movie in one view. It takes the stage when it is asked for anything; the one that was there pauses, and
// goes on from the same place when it is asked again. Main thread only.
class MoviePlayback : public QObject {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;

    // It needs an ImageManager. A camera's movie is copied first, and only when the user wants to see it.
    explicit MoviePlayback(KXFSRef file, std::shared_ptr<const CameraItem> cameraFile = {});
    ~MoviePlayback() override;

    bool isStageFree() const { return !m_stage->user; }
    void begin(); // plays, or shows the first frame, as the user has set
    void close(); // it falls silent, and gives up the stage

    void play();
    void pause();
    void togglePlayPause() { m_isPlaying ? pause() : play(); }
    void stop(); // pauses at the start
    void seek(Time position);
    void setRate(double rate); // plays too
    void fastForward(); // the next rate, while it plays

    bool isPlaying() const { return m_isPlaying; } // or will, as soon as it can
    Time position() const { return m_position; }
    Time duration() const { return m_duration; } // 0 while unknown
    double rate() const { return m_rate; }
    const QString &obstacle() const { return m_obstacle; } // why it can't play, or not yet, for the user
    std::optional<bool> hasSound() const { return m_hasSound; } // none before it has opened or failed
    bool lacksSoundOutput() const { return m_lacksSoundOutput; }

    // Paints the present frame as the geometry says, from a corner in device pixels. False while there is
    // none.
    bool paint(QPainter &painter, const PictureGeometry &geometry, QPoint corner);

Q_SIGNALS:
    void changed(); // any of the answers above
    void frameChanged();
    void ended(); // it is paused at its start again

private:
    enum class State { Closed, Opening, Open };

    void open();
    void load(int lateDuration);
    void loaded();
    void fail(const QString &reason);
    void followPlayer();
    void sendSeek();
    void takeFrame(const QVideoFrame &frame);
    void convertFrame();
    MediaPlayer &player() const { return *m_stage->player; }

    const KXFSRef m_file;
    const std::shared_ptr<const CameraItem> m_cameraFile;
    const std::shared_ptr<MovieStage> m_stage;
    std::shared_ptr<const CameraCopy> m_copy;
    std::stop_source m_opening{std::nostopstate};
    State m_state = State::Closed;
    std::unique_ptr<QObject> m_session; // what listens to the player and waits for the worker ends with it
    bool m_isPlaying = false;
    std::optional<SleepInhibitor> m_inhibitor; // meanwhile
    Time m_position{};
    Time m_duration{};
    double m_rate = 1;
    QString m_obstacle;
    std::optional<bool> m_hasSound;
    bool m_lacksSoundOutput = false;

    bool m_isSeekDue = false;
    QTimer m_seeking; // until the frame of the last seek has come

    KXImageIO::MovieColors m_colors;
    QVideoFrame m_frame; // the newest
    QSize m_wantedSize; // device pixels, as stored
    bool m_isConverting = false;
    bool m_isImageStale = false;
    QImage m_image;
};
