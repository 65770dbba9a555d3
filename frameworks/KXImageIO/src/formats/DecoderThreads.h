#pragma once

namespace KXImageIO {

// A decoder's share of the processors: all of them for a picture that loads alone, one while many load at
// once.
class DecoderThreads {
public:
    DecoderThreads();
    ~DecoderThreads();
    DecoderThreads(const DecoderThreads &) = delete;
    DecoderThreads &operator=(const DecoderThreads &) = delete;

    int count() const { return m_count; }

private:
    int m_count = 1;
};

} // namespace KXImageIO
