#pragma once

#include "documentMessages.h"

#include <memory>
#include <vector>

// A document in a process of its own. Whatever fails may throw or end the process.
class Document {
public:
    virtual ~Document() = default;

    virtual std::vector<KXImageIO::PageSize> pages() = 0;
    virtual KXImageIO::DocumentNotes notes() { return {}; }
    // Without gaps. The pixels are 0 before.
    virtual void draw(int page, KXImageIO::PageSize size, uint8_t *pixels) = 0;

    int threads = 1; // that it may use to draw
};

// For each socket that the standard input brings, copies this process, which opens documents there, one after
// the other, and draws their pages as they are asked for. Returns when nobody will ask any more. No thread
// may run by now: copies have none.
void serveDocuments(std::unique_ptr<Document> (*open)(int file));
