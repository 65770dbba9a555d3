#include "FrameConverter.h"

#include <algorithm>
#include <utility>
#include <vector>

#include <QScopeGuard>
#include <QVideoFrame>

extern "C" {
#include <libavutil/buffer.h>
#include <libavutil/frame.h>
#include <libavutil/log.h>
}

namespace {

using Layout = QVideoFrameFormat;

AVPixelFormat pixelFormatOf(Layout::PixelFormat format)
{
    constexpr std::pair<Layout::PixelFormat, AVPixelFormat> formats[]{
        {Layout::Format_YUV420P, AV_PIX_FMT_YUV420P},
        {Layout::Format_YV12, AV_PIX_FMT_YUV420P}, // once its planes are exchanged
        {Layout::Format_YUV422P, AV_PIX_FMT_YUV422P},
        {Layout::Format_AYUV, AV_PIX_FMT_YUV444P}, // once it is taken apart
        {Layout::Format_UYVY, AV_PIX_FMT_UYVY422},
        {Layout::Format_YUYV, AV_PIX_FMT_YUYV422},
        {Layout::Format_NV12, AV_PIX_FMT_NV12},
        {Layout::Format_NV21, AV_PIX_FMT_NV21},
        {Layout::Format_P010, AV_PIX_FMT_P010},
        {Layout::Format_P016, AV_PIX_FMT_P016},
        {Layout::Format_YUV420P10, AV_PIX_FMT_YUV420P10},
        {Layout::Format_Y8, AV_PIX_FMT_GRAY8},
        {Layout::Format_Y16, AV_PIX_FMT_GRAY16},
        {Layout::Format_ARGB8888, AV_PIX_FMT_0RGB},
        {Layout::Format_XRGB8888, AV_PIX_FMT_0RGB},
        {Layout::Format_ABGR8888, AV_PIX_FMT_0BGR},
        {Layout::Format_XBGR8888, AV_PIX_FMT_0BGR},
        {Layout::Format_RGBA8888, AV_PIX_FMT_RGB0},
        {Layout::Format_RGBX8888, AV_PIX_FMT_RGB0},
        {Layout::Format_BGRA8888, AV_PIX_FMT_BGR0},
        {Layout::Format_BGRX8888, AV_PIX_FMT_BGR0},
    };
    const auto found = std::ranges::find(formats, format, [](const auto &row) { return row.first; });
    return found != std::end(formats) ? found->second : AV_PIX_FMT_NONE;
}

// The scaler doesn't know pixels of alpha, Y, U and V. The frame then points into the planes that are
// answered.
std::vector<uint8_t> takeApart(AVFrame &frame)
{
    const size_t area = size_t(frame.width) * size_t(frame.height);
    std::vector<uint8_t> planes(3 * area + 64); // the scaler reads a little too far
    uint8_t *sample = planes.data();
    for (int y = 0; y < frame.height; ++y) {
        const uint8_t *pixel = frame.data[0] + ptrdiff_t(y) * frame.linesize[0];
        for (int x = 0; x < frame.width; ++x, ++sample, pixel += 4) {
            sample[0] = pixel[1];
            sample[area] = pixel[2];
            sample[2 * area] = pixel[3];
        }
    }
    for (size_t plane = 0; plane < 3; ++plane) {
        frame.data[plane] = planes.data() + plane * area;
        frame.linesize[plane] = frame.width;
    }
    return planes;
}

} // namespace

FrameConverter::~FrameConverter()
{
    av_buffer_pool_uninit(&m_pool);
}

// Fresh memory for every frame would cost more than converting it.
QImage FrameConverter::makeImage(QSize size)
{
    const int rowBytes = FrameScaler::rowBytes(size.width());
    if (std::exchange(m_pooledSize, size) != size) {
        av_buffer_pool_uninit(&m_pool); // it ends with its last image
        m_pool = av_buffer_pool_init(size_t(rowBytes) * size_t(size.height()), nullptr);
    }
    AVBufferRef *buffer = m_pool ? av_buffer_pool_get(m_pool) : nullptr;
    if (!buffer)
        return {};
    const auto giveBack = [](void *lent) {
        auto *reference = static_cast<AVBufferRef *>(lent);
        av_buffer_unref(&reference);
    };
    return {buffer->data, size.width(), size.height(), rowBytes, QImage::Format_RGB32, giveBack, buffer};
}

QImage FrameConverter::convert(QVideoFrame frame, QSize size, const KXImageIO::MovieColors &colors)
{
    AVFrame view{};
    view.format = pixelFormatOf(frame.pixelFormat());
    if (view.format == AV_PIX_FMT_NONE || !frame.map(QVideoFrame::ReadOnly))
        return {};
    const QScopeGuard unmap([&] { frame.unmap(); });
    view.width = frame.width();
    view.height = frame.height();
    view.colorspace = AVColorSpace(colors.matrix);
    view.color_trc = AVColorTransferCharacteristic(colors.curve);
    // Qt narrows the range of frames that it converts, and then names none.
    if (colors.isFullRange && frame.surfaceFormat().colorRange() != Layout::ColorRange_Unknown)
        view.color_range = AVCOL_RANGE_JPEG;
    for (int plane = 0; plane < frame.planeCount(); ++plane) {
        view.data[plane] = frame.bits(plane);
        view.linesize[plane] = frame.bytesPerLine(plane);
    }
    if (frame.pixelFormat() == Layout::Format_YV12)
        std::swap(view.data[1], view.data[2]);
    const auto planes = frame.pixelFormat() == Layout::Format_AYUV ? takeApart(view) : std::vector<uint8_t>();
    QImage image = makeImage(size);
    if (image.isNull() || !m_scaler.scale(view, size.width(), size.height(), image.bits()))
        return {};
    return image;
}

extern "C" MovieFrameConverter *makeFrameConverter()
{
    av_log_set_level(AV_LOG_QUIET); // it would warn of each frame that Qt converts
    return new FrameConverter;
}
