#pragma once

#include "Picture.h"
#include "documentMessages.h"

#include <filesystem>
#include <optional>
#include <stop_token>

#include <QDateTime>
#include <QSize>

// Movies are read in a process of their own, within bounds: a few bytes may claim tables of any size.

struct MovieHeader {
    QSize size; // with square pixels, as stored
    int orientation = 1;
    QDateTime date; // when it was recorded; invalid where it doesn't tell
    KXImageIO::MovieColors colors;
    int lateDuration = 0; // milliseconds that it lasts, where its time doesn't begin at 0
};

// Whether a file holds it itself: what is named like music may be a playlist, which leads elsewhere.
bool isMovieOrMusic(const std::filesystem::path &file, const std::stop_token &stop);

// None for a file that is no movie.
std::optional<MovieHeader> movieHeader(const std::filesystem::path &movie);
// Throws what can be told to the user. Movies leave the computer as they are, and a name proves nothing: it
// may be that of a link to a private file.
void checkMovie(const std::filesystem::path &movie);

// A frame near the start of a movie, and what its header says as metadata. None for a file that is no movie
// or can't be decoded.
std::shared_ptr<Picture> moviePoster(const std::filesystem::path &movie, const std::stop_token &stop);
