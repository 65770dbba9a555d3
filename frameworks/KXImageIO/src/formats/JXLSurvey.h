#pragma once

#include "IOStream.h"

#include <span>

#include <jxl/decode.h>

namespace KXImageIO {

void require(JxlDecoderStatus status); // or the file is damaged

// What the headers of a JPEG XL file tell before anything is decoded. Throws when even its first frame claims
// too much. Damage is left to the decoding.
struct JXLSurvey {
    JXLSurvey(std::span<const uint8_t> file, const IOStream &stream);

    std::span<const uint8_t> affordable; // the file up to the first frame that claims too much
    // The file is a single frame of modest size that takes no more than it says. In any other, frames of any
    // size may hide that are never shown themselves.
    bool isPlain = false;
};

} // namespace KXImageIO
