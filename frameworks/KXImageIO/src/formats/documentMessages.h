#pragma once

#include "KXRect.h"

#include <cstddef>
#include <cstdint>
#include <span>

// What DocumentProcess and the library's decoders of documents say to each other.

namespace KXImageIO {

struct PageSize : KXSize {
    int32_t pixelBytes = 4;
};

// Opens the document that comes with it, closes it, or draws a page into the memory that comes with it. What
// fails ends the decoder, which says so.
struct DocumentRequest {
    static constexpr int32_t Open = -1;
    static constexpr int32_t Close = -2; // has no answer

    uint64_t bytes = 0; // it may use no more
    uint64_t seconds = 0; // of a processor
    int32_t threads = 1;
    int32_t page = 0;
    PageSize size = {};
};

// Matrix and curve as ITU-T H.273 numbers them.
struct MovieColors {
    int32_t matrix = 2; // not told
    int32_t curve = 2;
    int32_t isFullRange = 0; // its samples run from 0 to 255
};

// What a movie says of itself.
struct DocumentNotes {
    int32_t orientation = 1;
    MovieColors colors = {};
    int32_t lateDuration = 0; // milliseconds that it lasts, where its time doesn't begin at 0
    char date[32] = {}; // when it was recorded, as text; empty where it doesn't tell
};

// The size of each page follows when the document was opened.
struct DocumentAnswer {
    enum End : uint32_t { None, Failed, OutOfTime };

    DocumentNotes notes = {};
    uint32_t pages = 0;
    uint32_t isLight = 0; // the decoder has needed so little that it may serve another document
    End end = None;
};

// Open files go along. Both answer false when the other side has ended.
bool sendMessage(int socket, const void *message, size_t size, std::span<const int> files = {});
bool receiveMessage(int socket, void *message, size_t size, std::span<int> files = {});

} // namespace KXImageIO
