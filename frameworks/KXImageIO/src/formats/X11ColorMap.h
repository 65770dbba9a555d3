#pragma once

#include "LayerFormat.h"

#include <span>
#include <string_view>

namespace KXImageIO {

struct NamedColor {
    std::string_view name; // small letters without spaces
    Color color;
};

// The colours that X11 knows by name, sorted by it.
extern const std::span<const NamedColor> X11ColorMap;

} // namespace KXImageIO
