#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <stop_token>

#include <QDateTime>
#include <QImage>

class QVideoFrame;

struct MovieHeader {
    QSize size; // with square pixels, as stored
    int orientation = 1;
    QDateTime date; // when it was recorded; invalid where it doesn't tell
    bool isFullRange = false; // its samples run from 0 to 255
};

struct MovieStill {
    QImage image; // null for a file that is no movie or can't be decoded
    QSize size; // with square pixels
    int orientation = 1;
};

// Turns the frames of a playing movie into opaque pixels of a size. For one thread at a time.
class MovieFrameConverter {
public:
    virtual ~MovieFrameConverter() = default;
    // Null where that fails. A frame of full range doesn't always say so itself.
    virtual QImage convert(QVideoFrame frame, QSize size, bool isFullRange) = 0;
};

// Reads movies. It is loaded when it is first asked for, since what it needs takes a tenth of a start. Safe
// to use from any thread.
class MovieLibrary {
public:
    static const MovieLibrary *shared(); // none where it is missing

    virtual std::optional<MovieHeader> header(const std::filesystem::path &movie) const = 0; // if it is one
    // A frame near the start.
    virtual MovieStill still(const std::filesystem::path &movie, const std::stop_token &stop) const = 0;
    virtual std::unique_ptr<MovieFrameConverter> makeConverter() const = 0;

protected:
    ~MovieLibrary() = default;
};
