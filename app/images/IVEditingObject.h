#pragma once

#include "Edits.h"
#include "KXFSRef.h"

#include <functional>
#include <mutex>

// The edits of one file: those of now and those that the file holds. All image objects of a file share it.
// Safe to use from any thread.
class IVEditingObject {
public:
    // A snapshot. The first call reads the file's attributes.
    Edits edits() const;
    // Changes the edits and has them saved. Answers the edits before.
    Edits change(const std::function<void(Edits &)> &change);
    void setEdits(const Edits &edits);

    bool hasChanges() const; // not all is saved yet
    bool isModified() const; // the picture looks or reads other than its file
    const KXFSRef &fsRef() const;

private:
    friend class IVEditingManager;
};
