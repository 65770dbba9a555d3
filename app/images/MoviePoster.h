#pragma once

#include "MovieLibrary.h"
#include "Picture.h"

// None for a file that is no movie.
std::optional<MovieHeader> movieHeader(const std::filesystem::path &movie);
// Throws what can be told to the user. Movies leave the computer as they are, and a name proves nothing: it
// may be that of a link to a private file.
void checkMovie(const std::filesystem::path &movie);

// A frame near the start of a movie. None for a file that is no movie or can't be decoded.
std::shared_ptr<Picture> moviePoster(const std::filesystem::path &movie, const std::stop_token &stop);
