/*
 * Opens libtiff over an IOStream by means of callbacks that share a Source. Before libtiff sees
 * the stream, Source reads the first directory itself and notes where oversized values and layers
 * lie; readStream then gives nothing for reads that begin there. Once opening succeeds, the handle
 * owns the Source and closeSource deletes it. What the stream throws during opening is kept and
 * thrown again by openTIFF.
 */
#include "TIFFHandle.h"

#include "claims.h"

#include <algorithm>
#include <cstdarg>
#include <exception>
#include <utility>
#include <vector>

namespace KXImageIO {

namespace {

uint64_t numberAt(IOStream &stream, int64_t position, int bytes, bool isBigEndian)
{
    // Room for eight bytes, the widest number asked for. In little-endian order the index runs
    // backwards: 2B 00 is read as 00, then 2B, and gives 43.
    uint8_t value[8];
    stream.seek(position);
    stream.readExactly(value, size_t(bytes));
    uint64_t number = 0;
    for (int i = 0; i < bytes; ++i)
        number = number << 8 | value[isBigEndian ? i : bytes - 1 - i];
    return number;
}

struct Source : TagsPassedOver {
    explicit Source(IOStream &stream)
        : stream(stream)
    {
        try {
            readDirectory();
        } catch (const EndOfData &) { // the library will tell
        }
    }

    void readDirectory()
    {
        const bool isBigEndian = numberAt(stream, 0, 1, true) == 'M';
        const auto number = [&](int64_t position, int count) {
            return int64_t(numberAt(stream, position, count, isBigEndian));
        };
        // 43 marks the big variant, with offsets and counts of 8 bytes. Its entries take 4 + 2 * 8
        // = 20 bytes instead of 12.
        const bool isBigFile = number(2, 2) == 43;
        const int offsetSize = isBigFile ? 8 : 4;
        const int countSize = isBigFile ? 8 : 2;
        const int64_t directory = number(isBigFile ? 8 : 4, offsetSize);
        const int64_t entries = std::min<int64_t>(number(directory, countSize), 4096);
        for (int64_t i = 0; i < entries; ++i) {
            const int64_t entry = directory + countSize + i * (4 + 2 * offsetSize);
            // The count is only a claim. Held to the size of the stream, it can't overflow when
            // multiplied by the width of a value.
            const int64_t values = std::clamp<int64_t>(number(entry + 4, offsetSize), 0, stream.size());
            const int64_t size = values * TIFFDataWidth(TIFFDataType(number(entry + 2, 2)));
            const bool isLayers = number(entry, 2) == TIFFTAG_IMAGESOURCEDATA;
            if (!isLayers && size <= largestMetadata)
                continue;
            hasLayers |= isLayers;
            bytes += size;
            const int64_t start = number(entry + 4 + offsetSize, offsetSize);
            hidden.emplace_back(start, start + size);
        }
    }

    bool hides(int64_t position) const
    {
        return std::ranges::any_of(
            hidden, [&](const auto &part) { return position >= part.first && position < part.second; });
    }

    IOStream &stream;
    std::vector<std::pair<int64_t, int64_t>> hidden = {};
    bool isOpen = false;
    std::exception_ptr failure = {}; // until then
};

Source &sourceOf(thandle_t handle)
{
    return *static_cast<Source *>(handle);
}

IOStream &streamOf(thandle_t handle)
{
    return sourceOf(handle).stream;
}

tmsize_t readStream(thandle_t handle, void *buffer, tmsize_t count)
{
    Source &source = sourceOf(handle);
    try {
        // Where the read begins decides. An answer of 0 bytes looks to libtiff like data that has
        // ended.
        return source.hides(source.stream.tell()) ? 0 : tmsize_t(source.stream.read(buffer, size_t(count)));
    } catch (const std::exception &) {
        if (source.isOpen)
            throw;
        // Nobody else could free yet what the library has taken.
        source.failure = std::current_exception();
        return 0;
    }
}

tmsize_t writeNothing(thandle_t, void *, tmsize_t)
{
    return 0;
}

toff_t seekStream(thandle_t handle, toff_t offset, int origin)
{
    IOStream &stream = streamOf(handle);
    const int64_t start = origin == SEEK_CUR ? stream.tell() : origin == SEEK_END ? stream.size() : 0;
    // A step back arrives as a huge unsigned number, and unsigned addition wraps: 100 plus 2^64 -
    // 20 gives 80.
    const auto position = int64_t(uint64_t(start) + offset);
    if (position < 0)
        return toff_t(-1);
    stream.seek(position);
    return toff_t(position);
}

int closeSource(thandle_t handle)
{
    delete &sourceOf(handle);
    return 0;
}

toff_t sizeOfStream(thandle_t handle)
{
    return toff_t(streamOf(handle).size());
}

// Damage shows in what a call answers; libtiff's own words would only fill the terminal.
int staySilent(TIFF *, void *, const char *, const char *, va_list)
{
    // Not zero means that the message is dealt with, so libtiff doesn't pass it to its global
    // handler.
    return 1;
}

// Keeps libtiff from believing whatever a damaged file claims.
tmsize_t largestBlock(const IOStream &stream)
{
    // For a file of 1 MiB the limit is 64 + 1100 = 1164 MiB. It applies to each single allocation,
    // not to their sum.
    constexpr int64_t alwaysAllowed = 64 << 20;
    constexpr int64_t bestCompression = 1100;
    return alwaysAllowed + bestCompression * stream.size();
}

} // namespace

TIFFHandle openTIFF(IOStream &stream)
{
    const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(
        TIFFOpenOptionsAlloc(), TIFFOpenOptionsFree);
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), staySilent, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), staySilent, nullptr);
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), largestBlock(stream));
    auto owned = std::make_unique<Source>(stream);
    Source &source = *owned;
    // Reading the directory has moved the stream.
    stream.seek(0);
    // The m turns memory mapping off, so the two callbacks for it can be null.
    TIFFHandle tiff(TIFFClientOpenExt("", "rm", &source, readStream, writeNothing, seekStream, closeSource,
        sizeOfStream, nullptr, nullptr, options.get()));
    // From here closeSource deletes the source. Without a handle nobody would call it, and owned
    // keeps the source until the end of this function, so the lines below can use it either way.
    if (tiff)
        owned.release();
    if (source.failure)
        std::rethrow_exception(source.failure);
    source.isOpen = true;
    return tiff;
}

const TagsPassedOver &tagsPassedOver(TIFF *tiff)
{
    return sourceOf(TIFFClientdata(tiff));
}

} // namespace KXImageIO
