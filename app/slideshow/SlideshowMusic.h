#pragma once

#include <filesystem>
#include <stop_token>
#include <vector>

#include <QObject>

class MediaPlayer;

// Plays the tracks of a folder one after the other, and then again. Without tracks, or without a way to play
// them, it is silent.
class SlideshowMusic : public QObject {
    Q_OBJECT
public:
    using Tracks = std::vector<std::filesystem::path>;
    // The files of sound in and below a folder, by their paths. Waits for the disk.
    static Tracks tracksIn(const std::filesystem::path &folder, const std::stop_token &stop = {});

    using QObject::QObject;
    ~SlideshowMusic() override;

    // Goes on where it paused, unless the folder is another.
    void play(const std::filesystem::path &folder);
    void pause();

private:
    void playCurrentTrack();
    void trackEnded(bool hasFailed);

    std::filesystem::path m_folder;
    std::stop_source m_search;
    Tracks m_tracks;
    size_t m_current = 0;
    size_t m_failures = 0; // in a row
    bool m_isOpen = false; // the current track
    bool m_isPlaying = false;
    MediaPlayer *m_player = nullptr; // from the first track on
};
