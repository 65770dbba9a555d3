#include "JXLSurvey.h"

#include "Handle.h"
#include "claims.h"

#include <algorithm>
#include <optional>
#include <string_view>

namespace KXImageIO {

void require(JxlDecoderStatus status)
{
    if (status != JXL_DEC_SUCCESS)
        throw EndOfData("Damaged JPEG XL picture");
}

namespace {

// The codec holds every channel, shown or not.
uint64_t costOfRows(const JxlBasicInfo &info, uint32_t rows)
{
    constexpr uint64_t usualChannels = 4;
    return rows * std::max<uint64_t>(usualChannels, info.num_color_channels + info.num_extra_channels)
        / usualChannels;
}

// A frame's header begins with a bit that says that all is as usual, or else with the kind of frame.
bool startsShownFrame(uint8_t header)
{
    return (header & 1) != 0 || (header >> 1 & 3) == 0;
}

// Walks over the headers of all frames, without composing them: each layer of a frame counts.
class Walk {
public:
    Walk(std::span<const uint8_t> file, const IOStream &stream)
        : m_file(file)
        , m_stream(stream)
        , m_decoder(JxlDecoderCreate(nullptr))
    {
        require(
            JxlDecoderSubscribeEvents(m_decoder.get(), JXL_DEC_BOX | JXL_DEC_COLOR_ENCODING | JXL_DEC_FRAME));
        require(JxlDecoderSetCoalescing(m_decoder.get(), JXL_FALSE));
        require(JxlDecoderSetInput(m_decoder.get(), file.data(), file.size()));
    }

    // Answers the part of the file that can be afforded.
    std::span<const uint8_t> toEnd()
    {
        for (;;) {
            switch (JxlDecoderProcessInput(m_decoder.get())) {
            case JXL_DEC_BOX:
                readBox();
                break;
            case JXL_DEC_COLOR_ENCODING:
                readHeader();
                break;
            case JXL_DEC_FRAME:
                if (!affordsLayer())
                    return m_file.first(m_startOfFrame.value());
                break;
            default:
                return m_file;
            }
        }
    }

    bool isPlain() const { return m_isWhole && m_startsShown && m_isSingle && m_isModest; }

private:
    void readBox()
    {
        JxlBoxType type;
        require(JxlDecoderGetBoxType(m_decoder.get(), type, JXL_FALSE));
        if (std::string_view(type, sizeof type) == "jxlp")
            m_isWhole = false; // the next byte may be another box's
    }

    // Answers where the decoder stands.
    size_t position()
    {
        const size_t left = JxlDecoderReleaseInput(m_decoder.get());
        require(JxlDecoderSetInput(m_decoder.get(), m_file.last(left).data(), left));
        return m_file.size() - left;
    }

    // The first frame follows at once.
    void readHeader()
    {
        require(JxlDecoderGetBasicInfo(m_decoder.get(), &m_info));
        const size_t next = position();
        m_startsShown = !m_info.have_preview && next < m_file.size() && startsShownFrame(m_file[next]);
    }

    bool affordsLayer()
    {
        constexpr int64_t smallFile = 1 << 20;
        // The codec ends its program when it gets no memory.
        const uint64_t modestPixels = (m_stream.size() < smallFile ? 8 : 32) << 20;

        JxlFrameHeader layer;
        require(JxlDecoderGetFrameHeader(m_decoder.get(), &layer));
        m_startOfFrame = m_startOfFrame.value_or(position() - 1); // within the header of its first layer
        const uint32_t width = std::max(m_info.xsize, layer.layer_info.xsize);
        const uint64_t rows = costOfRows(m_info, std::max(m_info.ysize, layer.layer_info.ysize));
        checkPixels(m_stream, width, rows);
        m_isSingle = layer.is_last && m_composedBytes == 0;
        m_isModest = width * rows <= modestPixels;
        m_composedBytes += width * rows * 4;
        if (!mayHoldFrames(m_stream, m_composedBytes)) {
            if (m_shownFrames == 0)
                throw std::runtime_error("The picture is larger than its file can hold");
            return false;
        }
        if (layer.duration > 0) {
            ++m_shownFrames;
            m_startOfFrame.reset();
        }
        return true;
    }

    const std::span<const uint8_t> m_file;
    const IOStream &m_stream;
    const Handle<JxlDecoder, JxlDecoderDestroy> m_decoder;
    JxlBasicInfo m_info{};
    bool m_isWhole = true; // the code stream, in its container
    bool m_startsShown = false;
    bool m_isSingle = false;
    bool m_isModest = false;
    int m_shownFrames = 0;
    std::optional<size_t> m_startOfFrame;
    uint64_t m_composedBytes = 0;
};

} // namespace

JXLSurvey::JXLSurvey(std::span<const uint8_t> file, const IOStream &stream)
{
    Walk walk(file, stream);
    affordable = walk.toEnd();
    isPlain = walk.isPlain();
}

} // namespace KXImageIO
