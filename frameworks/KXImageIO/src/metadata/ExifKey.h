#pragma once

#include "Metadata.h"

#include <string>
#include <string_view>

namespace KXImageIO {

// A dotted key of "Exif", a group and the name of a tag: "Exif.GPS.GPSLatitude". Throws for a group that
// doesn't exist; a key whose name isn't in its group is invalid and finds nothing.
class ExifKey {
public:
    explicit ExifKey(std::string_view key);

    bool isValid() const { return m_valid; }
    Metadata::Model model() const { return m_model; }
    uint16_t number() const { return m_number; }
    uint16_t parent() const { return m_parent; }

private:
    bool m_valid = false;
    Metadata::Model m_model = Metadata::Image;
    uint16_t m_number = 0;
    uint16_t m_parent = 0;
};

} // namespace KXImageIO
