/*
 * Plays a movie for one view through a player that all views share, and paints its frames. open()
 * takes the stage from its last user and lets a worker copy a camera's file and read the header;
 * load() then connects the player, and loaded() applies what was asked meanwhile. Frames go from
 * the video sink to a worker that converts them, and come back to the main thread for paint().
 * Callbacks from player and workers depend on m_session, which close() destroys, so late ones are
 * dropped.
 */
#include "MoviePlayback.h"

#include "CameraCopy.h"
#include "DisplayPrefs.h"
#include "GeneralPrefs.h"
#include "ImageManager.h"
#include "MediaPlayer.h"
#include "MovieFrameConverter.h"
#include "MoviePoster.h"
#include "Picture.h"
#include "failureReason.h"
#include "onMainThread.h"
#include "text.h"

#include <algorithm>
#include <array>
#include <utility>

#include <QAudioDevice>
#include <QAudioOutput>
#include <QPainter>
#include <QPointer>
#include <QVideoSink>

namespace {

// Some files neither load nor fail.
constexpr std::chrono::seconds longestOpening{15};
// Not every seek brings a frame.
constexpr std::chrono::milliseconds longestSeek{500};
// At the very end there is no frame to show.
constexpr std::chrono::milliseconds lastMoment{50};

QString unplayable()
{
    return text("This movie can't be played.");
}

// Its header could be read, so a movie that doesn't even open is more likely foreign than damaged.
QString unopenable()
{
    return MediaPlayer::usesGStreamer
        ? text("This movie can't be played. GStreamer may lack a plug-in for it.")
        : unplayable();
}

} // namespace

// Both are defined here because the unique_ptr members need the complete types to delete what they
// hold.
MovieStage::MovieStage() = default;
MovieStage::~MovieStage() = default;

MoviePlayback::MoviePlayback(KXFSRef file, std::shared_ptr<const CameraItem> cameraFile)
    : m_file(std::move(file))
    , m_cameraFile(std::move(cameraFile))
    , m_stage(ImageManager::shared().movieStage())
{
    m_seeking.setSingleShot(true);
    connect(&m_seeking, &QTimer::timeout, this, &MoviePlayback::sendSeek);
    // The signal comes with each change of position too, so an inhibitor that exists is kept, not
    // made anew.
    connect(this, &MoviePlayback::changed, this, [this] {
        if (!m_isPlaying)
            m_inhibitor.reset();
        else if (!m_inhibitor)
            m_inhibitor.emplace(text("Movie"));
    });
}

MoviePlayback::~MoviePlayback()
{
    // Otherwise close() would emit changed() from an object that is half gone.
    blockSignals(true);
    close();
}

// ---- The stage

void MoviePlayback::begin()
{
    // Copying it may take long, so it waits for play() or seek().
    if (m_cameraFile)
        return;
    if (DisplayPrefs::sharedPrefs().autoplayVideos())
        play();
    else
        open();
}

void MoviePlayback::open()
{
    if (m_state != State::Closed)
        return;
    // Must come before this one enters itself, since close() sets the stage's user to null.
    if (m_stage->user)
        m_stage->user->close();
    m_stage->user = this;
    m_state = State::Opening;
    m_obstacle.clear();
    m_session = std::make_unique<QObject>();
    // Workers only carry this pointer. It is tested on the main thread, where the session is also
    // destroyed, so it can't vanish between the test and the use.
    const QPointer session(m_session.get());
    const auto tellCopied = [this, session](double part) {
        onMainThread([=, this] {
            if (!session)
                return;
            m_obstacle = text("Copying the movie from the camera… %1 %", {QString::number(int(part * 100))});
            Q_EMIT changed();
        });
    };
    // The worker gets copies of the members it needs, and touches the object itself only back on
    // the main thread.
    const auto prepare = [=, this, path = m_file.path(), cameraFile = m_cameraFile, copy = m_copy](
                             const std::stop_token &stop) mutable {
        QString failure;
        if (!MediaPlayer::isAvailable())
            failure = text("Movies can't be played without GStreamer's plug-ins.");
        try {
            // A copy from an earlier opening is used again.
            if (cameraFile && !copy && failure.isEmpty())
                copy = std::make_shared<const CameraCopy>(*cameraFile, path.filename(), stop, tellCopied);
        } catch (const std::exception &error) {
            failure = failureReason(error);
        }
        const auto header = failure.isEmpty() ? movieHeader(copy ? copy->path() : path) : std::nullopt;
        onMainThread([=, this] {
            if (!session)
                return;
            m_copy = copy;
            if (!header)
                return fail(failure.isEmpty() ? unplayable() : failure);
            m_obstacle.clear();
            m_colors = header->colors;
            load(header->lateDuration);
        });
    };
    // close() asks the operation to stop through what is kept here.
    m_opening = m_stage->openers.addOperation(m_file.identity().device, prepare);
}

void MoviePlayback::load(int lateDuration)
{
    if (!m_stage->player) {
        m_stage->player = std::make_unique<MediaPlayer>();
        player().setVideoSink(new QVideoSink(&player()));
    }
    // As the context of the connections and the timer below, it ends them all when it is deleted.
    QObject *session = m_session.get();
    const auto &volume = GeneralPrefs::sharedPrefs().movieVolume;
    const auto setVolume = [this, &volume] { player().audioOutput()->setVolume(volume()); };
    setVolume();
    connect(&volume, &SettingBase::changed, session, setVolume);

    // Queued, since the player takes no orders while it tells something.
    const auto listen = [&](auto signal, auto slot) {
        connect(&player(), signal, session, slot, Qt::QueuedConnection);
    };
    listen(&MediaPlayer::errorOccurred,
        [this] { fail(m_state == State::Opening ? unopenable() : unplayable()); });
    // The test of the state lets loaded() run once for each opening. At the end, stop() comes
    // first, so that whoever hears ended() finds the movie paused at its start.
    listen(&MediaPlayer::mediaStatusChanged, [this](MediaPlayer::MediaStatus status) {
        if (m_state == State::Opening && status == MediaPlayer::LoadedMedia) {
            loaded();
        } else if (status == MediaPlayer::EndOfMedia) {
            stop();
            Q_EMIT ended();
        }
    });
    listen(&MediaPlayer::durationChanged, [this] { followPlayer(); });
    listen(&MediaPlayer::positionChanged, [this] { followPlayer(); });
    connect(player().videoSink(), &QVideoSink::videoFrameChanged, session,
        [this](const QVideoFrame &frame) { takeFrame(frame); });
    // Bound to the session, so the timer of an earlier opening can't fail a later one.
    QTimer::singleShot(longestOpening, session, [this] {
        if (m_state == State::Opening)
            fail(unplayable());
    });
    if (!player().open(m_copy ? m_copy->path() : m_file.path(), lateDuration))
        fail(unplayable());
}

void MoviePlayback::loaded()
{
    // Music opens too, but has nothing to show here.
    if (!player().hasVideo())
        return fail(unopenable());
    m_state = State::Open;
    m_hasSound = player().hasAudio();
    m_lacksSoundOutput = *m_hasSound && player().audioOutput()->device().isNull();
    m_duration = Time(player().duration());
    player().setPlaybackRate(m_rate);
    // Pausing, unlike leaving the player stopped, brings a first frame.
    m_isPlaying ? player().play() : player().pause();
    // A position asked for while the movie was closed or opening is sent now. sendSeek() needs the
    // state to be Open already.
    m_isSeekDue = m_position > Time();
    sendSeek();
    Q_EMIT changed();
}

void MoviePlayback::close()
{
    // The state changes first, so a nested call returns at once and changed() is emitted only
    // once.
    if (std::exchange(m_state, State::Closed) == State::Closed)
        return;
    m_opening.request_stop();
    m_obstacle.clear();
    // Goes before the player is closed, whose signals would otherwise still arrive here.
    m_session.reset();
    m_seeking.stop();
    // The worker's pending result will be dropped, so the flag must be reset here or no frame
    // would be converted after reopening. m_position and m_image stay, to go on from the same
    // place.
    m_isPlaying = m_isConverting = false;
    m_frame = {};
    m_stage->user = nullptr;
    if (m_stage->player)
        player().close();
    Q_EMIT changed();
}

void MoviePlayback::fail(const QString &reason)
{
    // Another try begins at the start.
    m_position = {};
    close();
    m_hasSound = false;
    // Set after close(), which clears it.
    m_obstacle = reason;
    Q_EMIT changed();
}

// ---- Playing

void MoviePlayback::play()
{
    open();
    // While the movie is still opening, only this flag is set, and loaded() starts the player by
    // it.
    m_isPlaying = true;
    if (m_state == State::Open)
        player().play();
    Q_EMIT changed();
}

void MoviePlayback::pause()
{
    // Unlike play() and seek(), this doesn't take the stage.
    m_isPlaying = false;
    if (m_state == State::Open)
        player().pause();
    Q_EMIT changed();
}

void MoviePlayback::stop()
{
    pause();
    seek({});
}

void MoviePlayback::setRate(double rate)
{
    if (rate <= 0)
        return;
    // Kept even when the movie isn't open; loaded() hands it to the player.
    m_rate = rate;
    if (m_state == State::Open)
        player().setPlaybackRate(rate);
    play();
}

void MoviePlayback::fastForward()
{
    constexpr std::array rates{0.5, 1.0, 1.25, 1.5, 2.0};
    // The first rate above the present one: 1.0 leads to 1.25, and 2.0, which has none above it,
    // back to 0.5.
    const auto faster = std::ranges::upper_bound(rates, m_rate);
    if (m_isPlaying)
        setRate(faster != rates.end() ? *faster : rates.front());
}

void MoviePlayback::seek(Time position)
{
    open();
    // A movie of 10000 ms is sought to 9950 at most. While the duration is unknown there is no
    // upper limit. The lower limit comes last, so a movie shorter than lastMoment gives 0 and
    // nothing negative.
    if (m_duration > Time())
        position = std::min(position, m_duration - lastMoment);
    m_position = std::max(position, Time());
    m_isSeekDue = true;
    // While a seek is under way, only the newest position is remembered: of 100, 200 and 300 in
    // quick succession, 100 is sent at once and 300 when the timer ends.
    if (!m_seeking.isActive())
        sendSeek();
    Q_EMIT changed();
}

// One at a time: the player would keep the main thread waiting for the one before.
void MoviePlayback::sendSeek()
{
    // The flag is cleared only when the seek is really sent.
    if (m_state != State::Open || !std::exchange(m_isSeekDue, false))
        return;
    m_seeking.start(longestSeek);
    player().setPosition(m_position.count());
}

void MoviePlayback::followPlayer()
{
    if (m_state != State::Open)
        return;
    m_duration = Time(player().duration());
    // During a seek the player may still tell the old place, and while paused the position asked
    // for is to stay.
    if (m_isPlaying && !m_seeking.isActive())
        m_position = Time(player().position());
    Q_EMIT changed();
}

// ---- Frames

void MoviePlayback::takeFrame(const QVideoFrame &frame)
{
    if (!frame.isValid())
        return;
    // The frame ends the wait. With 0 the next seek is sent from the event loop, not from within
    // the player's signal.
    if (m_seeking.isActive())
        m_seeking.start(0);
    m_frame = frame;
    convertFrame();
}

// Of the frames that come while the worker is busy, only the last is shown.
void MoviePlayback::convertFrame()
{
    // If frames 2 and 3 come while 1 is being converted, they only set this mark; when 1 is done,
    // 3 is converted from m_frame.
    m_isImageStale = m_isConverting;
    if (!m_frame.isValid() || std::exchange(m_isConverting, true))
        return;
    // Frames are reduced but never enlarged; before the first paint() they keep their full size.
    const QSize size = m_wantedSize.isEmpty() ? m_frame.size() : m_frame.size().boundedTo(m_wantedSize);
    // The converter is captured by reference, since it belongs to the stage and is made and used
    // only within the drawer's operations.
    m_stage->drawer.addOperation(
        [this, size, frame = m_frame, colors = m_colors, &converter = m_stage->converter,
            session = QPointer(m_session.get())](const std::stop_token &) {
            if (!converter)
                converter = MovieFrameConverter::make();
            const QImage image = converter ? converter->convert(frame, size, colors) : QImage();
            onMainThread([this, session, image] {
                if (!session)
                    return;
                if (image.isNull())
                    return fail(unplayable());
                m_image = image;
                // Must be cleared before convertFrame(), which would otherwise return without
                // starting.
                m_isConverting = false;
                if (m_isImageStale)
                    convertFrame();
                Q_EMIT frameChanged();
            });
        });
}

bool MoviePlayback::paint(QPainter &painter, const PictureGeometry &geometry, QPoint corner)
{
    // The worker reduces better than a painter, which is left to enlarge.
    const QSize wanted = sizeToDraw(geometry);
    // A new size starts another conversion; until it is done, the present image is drawn scaled.
    if (std::exchange(m_wantedSize, wanted) != wanted)
        convertFrame();
    if (m_image.isNull())
        return false;
    painter.save();
    painter.translate(corner);
    // The clip is in output pixels, so it is set before the transform that leads to the
    // coordinates of the frame.
    painter.setClipRect(QRect(QPoint(), geometry.outputSize()), Qt::IntersectClip);
    painter.setTransform(geometry.transform(), true);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    // The target is the full frame, whatever size the worker has reduced the image to.
    painter.drawImage(QRect(QPoint(), geometry.frameSize), m_image);
    painter.restore();
    return true;
}
