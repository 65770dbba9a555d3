#pragma once

namespace KXImageIO {

// Counts the decoders that this thread has waited for and that something else has ended: the system for want
// of memory, or somebody. That says nothing of their files.
inline thread_local int killedDecoders = 0;

} // namespace KXImageIO
