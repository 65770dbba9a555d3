#include "SlideshowMusic.h"

#include "IVDirectoryRoot.h"
#include "MediaPlayer.h"
#include "MoviePoster.h"
#include "onMainThread.h"

#include <algorithm>
#include <utility>

#include <QSet>
#include <QTimer>

namespace {

// A bad file is told more than once, and the next track must not be blamed.
constexpr int lateErrors = 300; // milliseconds

bool isTrack(const std::filesystem::directory_entry &entry)
{
    static const QSet<QString> extensions{".aac", ".aif", ".aiff", ".ape", ".flac", ".m4a", ".mka", ".mp2",
        ".mp3", ".oga", ".ogg", ".opus", ".wav", ".wma", ".wv"};
    std::error_code error;
    return extensions.contains(QString::fromStdString(entry.path().extension()).toLower())
        && entry.is_regular_file(error);
}

} // namespace

SlideshowMusic::Tracks SlideshowMusic::tracksIn(
    const std::filesystem::path &folder, const std::stop_token &stop)
{
    using Walk = std::filesystem::recursive_directory_iterator;
    Tracks tracks;
    std::error_code error;
    for (Walk walk(folder, std::filesystem::directory_options::skip_permission_denied, error);
         !error && walk != Walk() && !stop.stop_requested(); walk.increment(error)) {
        if (walk->path().filename().native().starts_with('.'))
            walk.disable_recursion_pending();
        else if (isTrack(*walk))
            tracks.push_back(walk->path());
    }
    std::ranges::sort(tracks);
    return tracks;
}

SlideshowMusic::~SlideshowMusic()
{
    m_search.request_stop();
}

void SlideshowMusic::play(const std::filesystem::path &folder)
{
    m_isPlaying = true;
    m_failures = 0;
    if (std::exchange(m_folder, folder) == folder && !m_tracks.empty())
        return playCurrentTrack();
    m_tracks.clear();
    m_current = 0;
    m_isOpen = false;
    m_search.request_stop();
    m_search =
        IVDirectoryRoot::sharedRoot().readers().addOperation([this, folder](const std::stop_token &stop) {
            const Tracks tracks = tracksIn(folder, stop);
            if (tracks.empty())
                return;
            if (!MediaPlayer::isAvailable())
                return qWarning("Music can't be played without GStreamer's base and good plug-ins.");
            onMainThread([this, tracks, stop] {
                if (stop.stop_requested())
                    return;
                m_tracks = tracks;
                playCurrentTrack();
            });
        });
}

void SlideshowMusic::pause()
{
    if (std::exchange(m_isPlaying, false) && m_isOpen)
        m_player->pause();
}

void SlideshowMusic::playCurrentTrack()
{
    if (!m_isPlaying || m_failures >= m_tracks.size())
        return;
    if (!m_player) {
        m_player = new MediaPlayer(this);
        connect(m_player, &MediaPlayer::errorOccurred, this, [this] { trackEnded(true); });
        connect(m_player, &MediaPlayer::mediaStatusChanged, this, [this](MediaPlayer::MediaStatus status) {
            if (status == MediaPlayer::EndOfMedia)
                trackEnded(false);
        });
    }
    if (m_isOpen)
        return m_player->play();
    m_search.request_stop();
    const auto open = [this, track = m_tracks[m_current]](const std::stop_token &stop) {
        const bool isPlayable = isMovieOrMusic(track, stop);
        onMainThread([=, this] {
            if (stop.stop_requested())
                return;
            m_isOpen = true;
            if (!isPlayable || !m_player->open(track))
                trackEnded(true);
            else if (m_isPlaying)
                m_player->play();
        });
    };
    m_search = IVDirectoryRoot::sharedRoot().readers().addOperation(open);
}

// The player takes no other file while it tells of this one.
void SlideshowMusic::trackEnded(bool hasFailed)
{
    if (!std::exchange(m_isOpen, false))
        return;
    m_failures = hasFailed ? m_failures + 1 : 0;
    m_current = (m_current + 1) % m_tracks.size();
    QTimer::singleShot(hasFailed ? lateErrors : 0, this, &SlideshowMusic::playCurrentTrack);
}
