#pragma once

#include "MovieLibrary.h"
#include "Picture.h"

// None for a file that is no movie.
std::optional<MovieHeader> movieHeader(const std::filesystem::path &movie);

// A frame near the start of a movie. None for a file that is no movie or can't be decoded.
std::shared_ptr<Picture> moviePoster(const std::filesystem::path &movie, const std::stop_token &stop);
