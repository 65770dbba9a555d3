#include "PNGAnimation.h"

#include "claims.h"

#include <algorithm>
#include <string_view>

namespace KXImageIO {

namespace {

constexpr int64_t signatureSize = 8;
constexpr int64_t chunkOverhead = 12; // length, type and checksum

void append(std::vector<uint8_t> &bytes, const void *data, size_t count)
{
    const auto *first = static_cast<const uint8_t *>(data);
    bytes.insert(bytes.end(), first, first + count);
}

void appendInt32(std::vector<uint8_t> &bytes, uint32_t value)
{
    for (int shift = 24; shift >= 0; shift -= 8)
        bytes.push_back(uint8_t(value >> shift));
}

// The checksum is left out: the decoder doesn't ask for those of its main chunks.
void appendChunk(std::vector<uint8_t> &bytes, std::string_view type, const std::vector<uint8_t> &data)
{
    appendInt32(bytes, uint32_t(data.size()));
    append(bytes, type.data(), type.size());
    append(bytes, data.data(), data.size());
    appendInt32(bytes, 0);
}

AnimationCanvas::Dispose disposeOf(uint8_t number)
{
    using enum AnimationCanvas::Dispose;
    return number == 1 ? Clear : number == 2 ? Restore : Keep;
}

void appendFrom(IOStream &stream, int64_t count, std::vector<uint8_t> &bytes)
{
    const size_t before = bytes.size();
    bytes.resize(before + size_t(std::max<int64_t>(count, 0)));
    bytes.resize(before + stream.read(bytes.data() + before, bytes.size() - before));
}

} // namespace

PNGAnimation::PNGAnimation(IOStream &stream)
{
    try {
        readChunks(stream);
    } catch (const EndOfData &) {
        // The frames before the damage count.
    }
}

void PNGAnimation::readChunks(IOStream &stream)
{
    const int64_t end = stream.size();
    for (int64_t position = signatureSize; position + chunkOverhead <= end;) {
        stream.seek(position);
        const int64_t length = std::min<int64_t>(stream.readInt32BE(), end - position - chunkOverhead);
        char name[4];
        stream.readExactly(name, sizeof name);
        const std::string_view type(name, sizeof name);

        if (type == "IHDR") {
            if (!m_size.isEmpty())
                throw EndOfData("The picture has two sizes");
            m_size = {int(stream.readInt32BE()), int(stream.readInt32BE())};
            if (m_size.isEmpty())
                throw EndOfData("The picture has no size");
            appendFrom(stream, length - 8, m_header);
        } else if (type == "acTL") {
            if (!m_memory)
                m_memory.emplace(uint64_t(end), stream.stopToken(), DecoderMemory::File);
        } else if (type == "fcTL") {
            readFrameControl(stream);
        } else if (type == "IDAT") {
            if (!m_memory) // it doesn't move
                return;
            // Pixels before the first frame are for programs that can't show the others.
            if (!m_frames.empty())
                appendFrom(stream, length, m_frames.back().data);
        } else if (type == "fdAT" && !m_frames.empty()) {
            stream.readInt32BE(); // the number in the sequence
            appendFrom(stream, length - 4, m_frames.back().data);
        } else if (type == "IEND" || type[0] == 0) { // or the data that a disk never got
            return;
        } else if ((m_frames.empty() || m_frames.back().data.empty())
            && int64_t(m_commonChunks.size()) + length <= largestMetadata) {
            stream.seek(position);
            appendFrom(stream, length + chunkOverhead, m_commonChunks);
        }
        position += length + chunkOverhead;
    }
}

void PNGAnimation::readFrameControl(IOStream &stream)
{
    if (!m_frames.empty() && m_frames.back().data.empty())
        throw EndOfData("An animation frame has no pixels");
    stream.readInt32BE(); // the number in the sequence
    Frame frame;
    frame.region.width = int(stream.readInt32BE());
    frame.region.height = int(stream.readInt32BE());
    frame.region.x = int(stream.readInt32BE());
    frame.region.y = int(stream.readInt32BE());
    const int numerator = stream.readInt16BE();
    const int denominator = stream.readInt16BE();
    frame.delay = double(numerator) / (denominator ? denominator : 100);
    frame.dispose = disposeOf(stream.readByte());
    frame.blends = stream.readByte() == 1;

    const KXRect &region = frame.region;
    if (region.size().isEmpty() || region.x < 0 || region.y < 0 || region.x > m_size.width - region.width
        || region.y > m_size.height - region.height)
        throw EndOfData("An animation frame lies outside the picture");
    m_frames.push_back(std::move(frame));
}

std::vector<uint8_t> PNGAnimation::file(const Frame &frame) const
{
    std::vector<uint8_t> header;
    appendInt32(header, uint32_t(frame.region.width));
    appendInt32(header, uint32_t(frame.region.height));
    append(header, m_header.data(), m_header.size());

    std::vector<uint8_t> bytes{0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};
    appendChunk(bytes, "IHDR", header);
    append(bytes, m_commonChunks.data(), m_commonChunks.size());
    appendChunk(bytes, "IDAT", frame.data);
    appendChunk(bytes, "IEND", {});
    return bytes;
}

} // namespace KXImageIO
