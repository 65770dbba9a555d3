#pragma once

#include "FileDescriptor.h"

#include <filesystem>

#include <QMediaPlayer>

// Plays what isMovieOrMusic knows. It reaches no network, but might follow a playlist to other files. Ending
// one blocks for a while, so keep it for the next file.
class MediaPlayer : public QMediaPlayer {
    Q_OBJECT
public:
    // Since 6.5, Qt plays by FFmpeg, which needs no plug-ins.
    static constexpr bool usesGStreamer = QT_VERSION < QT_VERSION_CHECK(6, 5, 0);
    // Ask before making one: without GStreamer's plug-ins that is a crash. The first answer may take seconds,
    // and any thread may ask.
    static bool isAvailable();
    static bool hasElement(const char *name); // of GStreamer, such as a decoder

    explicit MediaPlayer(QObject *parent = nullptr); // with an output for its sound

    // False when the file can't be read. What is wrong with its content is told by errorOccurred. A
    // movie whose time doesn't begin at 0 needs its duration, in milliseconds.
    bool open(const std::filesystem::path &file, int lateDuration = 0);
    void close();

private:
    FileDescriptor m_descriptor;
    FileDescriptor m_list; // that the player reads in its place, if any
};
