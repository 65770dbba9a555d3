#include "MetadataBlocks.h"

#include "TagText.h"
#include "xmpPackets.h"

#include <stdexcept>
#include <string>

namespace KXImageIO {

static thread_local MetadataBlocks *recorded = nullptr;

Exiv2::IptcData MetadataBlocks::iptcData() const
{
    Exiv2::IptcData data;
    if (!iptc.empty() && Exiv2::IptcParser::decode(data, iptc.data(), static_cast<uint32_t>(iptc.size())))
        throw std::runtime_error("Not an IPTC block");
    for (Exiv2::Iptcdatum &datum : data) {
        if (datum.typeId() == Exiv2::string)
            datum.setValue(toUTF8(datum.toString()));
    }
    return data;
}

Exiv2::XmpData MetadataBlocks::xmpData() const
{
    Exiv2::XmpData data;
    for (const auto *packet : {&xmp, &xmpExtension}) {
        if (packet->empty())
            continue;
        for (const Exiv2::Xmpdatum &datum : decodeXMP({packet->begin(), packet->end()}))
            data.add(datum);
    }
    return data;
}

BlockRecorder::BlockRecorder()
{
    recorded = &m_blocks;
}

BlockRecorder::~BlockRecorder()
{
    recorded = nullptr;
}

void BlockRecorder::record(std::vector<uint8_t> MetadataBlocks::*kind, std::span<const uint8_t> block)
{
    if (recorded && !block.empty())
        (recorded->*kind).assign(block.begin(), block.end());
}

void BlockRecorder::append(std::vector<uint8_t> MetadataBlocks::*kind, std::span<const uint8_t> block)
{
    if (recorded)
        (recorded->*kind).insert((recorded->*kind).end(), block.begin(), block.end());
}

bool BlockRecorder::isRecording()
{
    return recorded;
}

} // namespace KXImageIO
