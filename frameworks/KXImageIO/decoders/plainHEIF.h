#pragma once

#include <cstdint>
#include <span>
#include <vector>

// An HEIF file as the codec knows them, made of one that it refuses, or nothing when there is no other way to
// say the same. Throws EndOfData when the file is damaged.
std::vector<uint8_t> plainHEIF(std::span<const uint8_t> file);
