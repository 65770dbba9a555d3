#include "FrameScaler.h"

#include <array>

extern "C" {
#include <libavutil/frame.h>
#include <libswscale/swscale.h>
}

// Movies that don't say follow the custom of their size.
static int matrixOf(const AVFrame &frame)
{
    if (frame.colorspace != AVCOL_SPC_UNSPECIFIED)
        return frame.colorspace;
    const bool isHighDefinition = frame.width >= 1280 || frame.height > 576;
    return isHighDefinition && frame.color_range != AVCOL_RANGE_JPEG ? SWS_CS_ITU709 : SWS_CS_ITU601;
}

FrameScaler::~FrameScaler()
{
    sws_freeContext(m_scaler);
}

bool FrameScaler::scale(const AVFrame &frame, int width, int height, uint8_t *pixels)
{
    m_scaler = sws_getCachedContext(m_scaler, frame.width, frame.height, AVPixelFormat(frame.format), width,
        height, AV_PIX_FMT_RGB32, SWS_BILINEAR, nullptr, nullptr, nullptr);
    if (!m_scaler)
        return false;
    const int *matrix = sws_getCoefficients(matrixOf(frame));
    constexpr int one = 1 << 16;
    sws_setColorspaceDetails(m_scaler, matrix, frame.color_range == AVCOL_RANGE_JPEG, matrix, 1, 0, one, one);
    const std::array<uint8_t *, 4> rows{pixels};
    const std::array<int, 4> rowSizes{rowBytes(width)};
    sws_scale(m_scaler, frame.data, frame.linesize, 0, frame.height, rows.data(), rowSizes.data());
    return true;
}
