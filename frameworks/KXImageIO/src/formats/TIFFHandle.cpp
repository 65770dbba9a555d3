#include "TIFFHandle.h"

#include "IOStream.h"

#include <cstdarg>

namespace KXImageIO {

namespace {

IOStream &streamOf(thandle_t handle)
{
    return *static_cast<IOStream *>(handle);
}

tmsize_t readStream(thandle_t handle, void *buffer, tmsize_t count)
{
    return tmsize_t(streamOf(handle).read(buffer, size_t(count)));
}

tmsize_t writeNothing(thandle_t, void *, tmsize_t)
{
    return 0;
}

toff_t seekStream(thandle_t handle, toff_t offset, int origin)
{
    IOStream &stream = streamOf(handle);
    const int64_t start = origin == SEEK_CUR ? stream.tell() : origin == SEEK_END ? stream.size() : 0;
    const auto position = int64_t(uint64_t(start) + offset);
    if (position < 0)
        return toff_t(-1);
    stream.seek(position);
    return toff_t(position);
}

int leaveOpen(thandle_t)
{
    return 0;
}

toff_t sizeOfStream(thandle_t handle)
{
    return toff_t(streamOf(handle).size());
}

// Damage shows in what a call answers; libtiff's own words would only fill the terminal.
int staySilent(TIFF *, void *, const char *, const char *, va_list)
{
    return 1;
}

// Keeps libtiff from believing whatever a damaged file claims.
tmsize_t largestBlock(const IOStream &stream)
{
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
    stream.seek(0);
    return TIFFHandle(TIFFClientOpenExt("", "rm", &stream, readStream, writeNothing, seekStream, leaveOpen,
        sizeOfStream, nullptr, nullptr, options.get()));
}

} // namespace KXImageIO
