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

    // False when the file can't be read. What is wrong with its content is told by errorOccurred.
    bool open(const std::filesystem::path &file);
    void close();

private:
    FileDescriptor m_descriptor;
};
