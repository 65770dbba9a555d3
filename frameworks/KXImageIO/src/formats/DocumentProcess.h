#pragma once

#include "SharedMemory.h"
#include "documentMessages.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace KXImageIO {

// What a document may take. It grows with the file, and with the pixels asked for.
struct DocumentBounds {
    uint64_t leastBytes = 384 << 20; // of memory
    uint64_t largestFile = UINT64_MAX; // more of it counts for nothing
    uint64_t usualShare = 8; // most need no more than this part of the memory, and get it first
    uint64_t heldShare = 1; // sound ones need no more than this part of what they get
};

// A document whose pages are drawn in a process of its own. A few lines may ask for endless work, which ends
// nothing but that process. For one thread at a time.
class DocumentProcess {
public:
    // Opens it by one of the library's own decoders. Throws EndOfData for what that one can't read.
    DocumentProcess(
        const std::string &decoder, int file, const std::stop_token &stop, const DocumentBounds &bounds = {});
    ~DocumentProcess();
    DocumentProcess(const DocumentProcess &) = delete;
    DocumentProcess &operator=(const DocumentProcess &) = delete;

    const std::vector<PageSize> &pages() const { return m_pages; }
    const DocumentNotes &notes() const { return m_notes; }

    // A page at any size, without gaps. Throws EndOfData when that takes too much, and
    // when it is stopped.
    std::shared_ptr<const SharedMemory> draw(int page, KXSize size, const std::stop_token &stop);

private:
    struct Answer {
        std::vector<PageSize> pages; // of a document that was opened
        std::shared_ptr<const SharedMemory> pixels; // of a page that was drawn
    };

    void open(const std::stop_token &stop);
    void close();
    bool mayHaveMore(const std::stop_token &stop);
    std::optional<Answer> ask(int page, PageSize size, const std::stop_token &stop);

    const std::string m_decoder;
    const DocumentBounds m_bounds;
    const int m_file;
    uint64_t m_fileSize = 0;
    std::vector<PageSize> m_pages;
    DocumentNotes m_notes;
    int m_socket = -1; // to the process, if there is one
    bool m_hasDrawn = false;
    bool m_hasAllMemory = m_bounds.usualShare == 1;
    DocumentAnswer::End m_end = DocumentAnswer::None; // of the last process that has failed
    bool m_isLight = false; // it may serve another document
};

} // namespace KXImageIO
