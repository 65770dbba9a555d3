#pragma once

#include "DecoderProcess.h"
#include "DecoderThreads.h"
#include "Handle.h"
#include "ImageSource.h"

#include <cstdlib>
#include <jxl/decode.h>
#include <jxl/resizable_parallel_runner.h>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace KXImageIO {

struct Probe;

// JPEG XL, as a bare code stream or in its container, animations included. The codec knows no bounds, so
// whatever is more than a plain picture is decoded in a process of its own.
class JXLImageSource : public ImageSource {
public:
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageData() override;

private:
    void decode();
    void handle(JxlDecoderStatus event);

    void readBasicInfo();
    void readProfile();
    void beginFrame();
    void describeFrame();
    void writePixels(std::span<const uint8_t> pixels);

    // Of a plain picture.
    void provideImageBuffer();
    void takeCoarseFrame();
    void writeFrame();
    void writeUnfinishedFrame();

    // Of any other.
    void startProcess();
    void receiveFrame();

    void beginBox();
    void growBox();
    void finishBox();

    const DecoderThreads m_threads;
    Handle<void, JxlResizableParallelRunnerDestroy> m_runner;
    Handle<JxlDecoder, JxlDecoderDestroy> m_decoder;

    std::span<const uint8_t> m_file; // what is to be decoded of it
    bool m_isPlain = false;
    JxlBasicInfo m_info = {};
    JxlPixelFormat m_pixelFormat = {};
    LayerFormat m_format;
    int m_threadCount = 1;
    bool m_isCoarse = false; // an eighth of the detail suffices

    Handle<void, std::free> m_pixels; // of the frame that is being decoded
    size_t m_pixelsSize = 0;

    std::optional<DecoderProcess> m_process;
    int m_frames = 0; // that it has sent
    bool m_leavesFramesOut = false;

    std::string m_boxType; // empty outside the boxes that hold metadata
    std::vector<uint8_t> m_box;
};

} // namespace KXImageIO
