#pragma once

#include <cstdint>

struct AVFrame;
struct SwsContext;

// Turns decoded frames into opaque pixels of a size, by the matrix, range and curve that they name.
class FrameScaler {
public:
    FrameScaler() = default;
    ~FrameScaler();
    FrameScaler(const FrameScaler &) = delete;
    FrameScaler &operator=(const FrameScaler &) = delete;

    // Movies that don't tell theirs follow the custom of their size.
    static int matrixOf(int told, int width, int height, int range);
    // It writes whole groups of pixels, for which each row needs the room.
    static int rowBytes(int width) { return (width + 31) / 32 * 32 * 4; }
    // Answers false where that fails.
    bool scale(const AVFrame &frame, int width, int height, uint8_t *pixels);

private:
    SwsContext *m_scaler = nullptr;
};
