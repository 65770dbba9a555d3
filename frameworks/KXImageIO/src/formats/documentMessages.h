#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

// What DocumentProcess and the library's decoders of documents say to each other.

namespace KXImageIO {

struct PageSize {
    int32_t width = 0;
    int32_t height = 0;
};

// The first one opens the document. It is answered by the number of pages (uint32_t) and the size of each.
// The others draw a page into the memory that comes with them, and are answered by a byte. What fails ends
// the decoder.
struct DocumentRequest {
    uint64_t bytes = 0; // it may use no more
    uint64_t seconds = 0; // of a processor
    int32_t page = 0;
    PageSize size = {};
};

// Open files go along. Both answer false when the other side has ended.
bool sendMessage(int socket, const void *message, size_t size, std::span<const int> files = {});
bool receiveMessage(int socket, void *message, size_t size, std::span<int> files = {});

} // namespace KXImageIO
