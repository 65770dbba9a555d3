#pragma once

enum class FolderState {
    Unread,
    Reading, // for the first time
    Complete,
    Unreadable, // no access, or its disk fails; what was known stays
    Gone, // deleted, or its volume is not mounted
};
