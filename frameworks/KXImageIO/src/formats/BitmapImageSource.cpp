/*
 * Checks sizes and delivers uncompressed rows for the bitmap readers. Both row functions start at
 * the stream's present position; hasAnyBit puts it back, while readRows moves it past the data. A
 * cut file still yields its rows before EndOfData is thrown.
 */
#include "BitmapImageSource.h"

#include "ByteCursor.h"

#include <stdexcept>

namespace KXImageIO {

void BitmapImageSource::createFrame(const FrameDescription &description)
{
    constexpr uint64_t costOfRow = 64;
    const KXSize size = description.fullSize;
    const uint64_t planes = description.format.palette ? 3 : uint64_t(description.format.planes);
    // Every row costs something, however narrow, so a tall picture of few pixels can't slip
    // through.
    checkMemory((uint64_t(size.width) * planes + costOfRow) * uint64_t(size.height));
    ImageSource::createFrame(description);
}

bool BitmapImageSource::hasAnyBit(uint32_t mask, size_t rowBytes, int count)
{
    const int64_t start = stream().tell();
    std::vector<uint8_t> row(rowBytes);
    uint32_t bits = 0;
    for (int y = 0; y < count && (bits & mask) == 0 && stream().tell() < stream().size(); ++y) {
        checkAborting();
        const size_t bytesRead = stream().read(row.data(), row.size());
        for (ByteCursor pixels{std::span(row).first(bytesRead)}; pixels.left() >= 4;)
            bits |= pixels.takeInt32();
    }
    stream().seek(start);
    return (bits & mask) != 0;
}

void BitmapImageSource::readRows(
    size_t rowBytes, int count, RowOrder order, const std::function<void(Row)> &writeRow)
{
    const int64_t start = stream().tell();
    const int64_t total = int64_t(rowBytes) * count;
    const int64_t available = std::min(total, stream().size() - start);
    const bool bottomUp = order == RowOrder::BottomUp;
    // The top of the picture may be missing, but a little data isn't worth hundreds of blank rows.
    if (available <= 0 || (bottomUp && available < total / 256))
        throw EndOfData();

    std::vector<uint8_t> row(rowBytes);
    // Of ten rows of 100 bytes, 250 bytes start three. From the bottom up, seven blank rows come
    // first, then stored row 2 with 50 bytes of data.
    const int rowsStarted = int((available + int64_t(rowBytes) - 1) / int64_t(rowBytes));
    for (int y = 0; y < (bottomUp ? count : rowsStarted); ++y) {
        checkAborting();
        size_t bytesRead = 0;
        if (int storedRow = bottomUp ? count - 1 - y : y; storedRow < rowsStarted) {
            if (bottomUp)
                stream().seek(start + int64_t(storedRow) * int64_t(rowBytes));
            bytesRead = stream().read(row.data(), rowBytes);
        }
        // The buffer is used again for each row, so this also clears what the row before left.
        std::fill(row.begin() + ptrdiff_t(bytesRead), row.end(), 0);
        writeRow(row);
    }
    stream().seek(start + available);
    if (available < total)
        throw EndOfData();
}

} // namespace KXImageIO
