#pragma once

#include <cstdint>
#include <span>

// PackBits, whose runs count units of so many bytes. Fills what it can of a row; damaged runs end where the
// row does.
void unpackBits(std::span<const uint8_t> packed, std::span<uint8_t> row, size_t unit = 1);
