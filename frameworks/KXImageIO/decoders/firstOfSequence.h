#pragma once

#include <cstdint>
#include <span>
#include <vector>

// An HEIF file may hold pictures only as the track of a movie, for which the codec has no reader. Answers its
// first one as a file of a single picture, and nothing for any other file. Throws EndOfData when it is
// damaged.
std::vector<uint8_t> firstOfSequence(std::span<const uint8_t> file);
