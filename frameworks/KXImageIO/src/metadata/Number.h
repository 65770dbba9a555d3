#pragma once

#include <cstddef>
#include <cstdint>

namespace KXImageIO {

struct Tag;

// An exact fraction in lowest terms, the sign above the line. A denominator of 0 makes it 0/0.
struct Number {
    int64_t numerator = 0;
    int64_t denominator = 0;

    Number(int64_t numerator, int64_t denominator);
    // Element i of a numeric tag; 0/0 when there is none.
    Number(const Tag &tag, size_t i);

    double real() const { return denominator ? double(numerator) / double(denominator) : 0; }
    bool operator==(const Number &) const = default;
};

} // namespace KXImageIO
