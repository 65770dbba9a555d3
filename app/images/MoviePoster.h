#pragma once

#include "Picture.h"

#include <filesystem>
#include <optional>
#include <stop_token>

#include <QDateTime>

struct MovieHeader {
    QSize size; // with square pixels, as stored
    int orientation = 1;
    QDateTime date; // when it was recorded; invalid where it doesn't tell
    bool isFullRange = false; // its samples run from 0 to 255
};
// None for a file that is no movie.
std::optional<MovieHeader> movieHeader(const std::filesystem::path &movie);

// A frame near the start of a movie. None for a file that is no movie or can't be decoded.
std::shared_ptr<Picture> moviePoster(const std::filesystem::path &movie, const std::stop_token &stop);
