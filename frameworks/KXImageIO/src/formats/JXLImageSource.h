#pragma once

#include "DecoderThreads.h"
#include "Handle.h"
#include "ImageSource.h"

#include <cstdlib>
#include <jxl/decode.h>
#include <jxl/resizable_parallel_runner.h>
#include <span>
#include <string>
#include <vector>

namespace KXImageIO {

struct Probe;

// JPEG XL, as a bare code stream or in its container, animations included.
class JXLImageSource : public ImageSource {
public:
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageData() override;

private:
    void decode(std::span<const uint8_t> file);
    void handle(JxlDecoderStatus event);

    void readBasicInfo();
    void readProfile();
    void readFrameHeader();
    void provideImageBuffer();
    void describeFrame();
    void writeFrame();
    void writeUnfinishedFrame();

    void beginBox();
    void growBox();
    void finishBox();

    const DecoderThreads m_threads;
    Handle<void, JxlResizableParallelRunnerDestroy> m_runner;
    Handle<JxlDecoder, JxlDecoderDestroy> m_decoder;

    JxlBasicInfo m_info = {};
    JxlPixelFormat m_pixelFormat = {};
    LayerFormat m_format;
    Handle<void, std::free> m_pixels; // of the frame that is being decoded
    size_t m_pixelsSize = 0;
    double m_delay = 0;
    int m_frames = 0;

    std::string m_boxType; // empty outside the boxes that hold metadata
    std::vector<uint8_t> m_box;
};

} // namespace KXImageIO
