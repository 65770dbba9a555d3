#pragma once

#include "ImageSource.h"

#include <algorithm>
#include <functional>
#include <span>
#include <vector>

namespace KXImageIO {

// What the readers of plain bitmaps share. Many of these formats store the bottom row first, while rows are
// written from the top down. All pictures arrive upright, so that an orientation that a sidecar file gives
// means the same as in every other program.
//
// Where a file is cut, zeros take the place of what is missing.
class BitmapImageSource : public ImageSource {
protected:
    enum class RowOrder { TopDown, BottomUp };
    using Row = std::span<uint8_t>;

    // Throws as well when the file is far too small for such a picture: all missing rows would have to be
    // filled.
    void createFrame(const FrameDescription &description);

    // Whether any pixel of the uncompressed rows to come, each of 32 bits, has one of these. Most programs
    // leave the alpha unset: a picture that would be invisible is opaque.
    bool hasAnyBit(uint32_t mask, size_t rowBytes, int count);

    // Hands over uncompressed rows, which stand one after another from the stream's present position on.
    void readRows(size_t rowBytes, int count, RowOrder order, const std::function<void(Row)> &writeRow);

    // Hands over rows that can only be decoded one after another. The decoder has a method decode(Row); for a
    // picture stored from the bottom up, copies of it remember where each row starts. Answers the decoder as
    // it is after the last row.
    template <typename Decoder, typename WriteRow>
    Decoder decodeRows(Decoder decoder, size_t rowBytes, int count, RowOrder order, WriteRow writeRow);
};

template <typename Decoder, typename WriteRow>
Decoder BitmapImageSource::decodeRows(
    Decoder decoder, size_t rowBytes, int count, RowOrder order, WriteRow writeRow)
{
    std::vector<uint8_t> row(rowBytes);
    if (order == RowOrder::TopDown) {
        for (int y = 0; y < count; ++y) {
            checkAborting();
            decoder.decode(row);
            writeRow(Row(row));
        }
        return decoder;
    }

    std::vector<Decoder> starts;
    try {
        while (starts.size() < size_t(count)) {
            checkAborting();
            Decoder start = decoder;
            decoder.decode(row);
            starts.push_back(start);
        }
    } catch (const EndOfData &) {
        if (starts.empty())
            throw;
    }
    std::ranges::fill(row, 0);
    for (size_t y = size_t(count); y-- > 0;) {
        checkAborting();
        if (y < starts.size())
            starts[y].decode(row);
        writeRow(Row(row));
    }
    if (starts.size() < size_t(count))
        throw EndOfData();
    return decoder;
}

} // namespace KXImageIO
