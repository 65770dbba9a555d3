#include "ExifKey.h"

#include "TagLib.h"

#include <stdexcept>

namespace KXImageIO {

ExifKey::ExifKey(std::string_view key)
{
    constexpr std::string_view family = "Exif.";
    std::string_view rest = key.starts_with(family) ? key.substr(family.size()) : std::string_view();
    size_t dot = rest.find('.');
    const TagGroup *group = TagLib::instance().group(rest.substr(0, dot));
    if (dot == rest.npos || dot + 1 == rest.size() || !group)
        throw std::invalid_argument(std::string(key));
    m_info = group->find(rest.substr(dot + 1));
}

Metadata::Model ExifKey::model() const
{
    return m_info ? m_info->group->model : Metadata::Image;
}

uint16_t ExifKey::number() const
{
    return m_info ? m_info->number : 0;
}

uint16_t ExifKey::parent() const
{
    return m_info ? m_info->group->parent : 0;
}

std::string ExifKey::text() const
{
    if (!m_info)
        return {};
    return std::string("Exif.").append(m_info->group->name).append(".").append(m_info->name);
}

std::string_view ExifKey::description() const
{
    return m_info ? m_info->title : std::string_view();
}

} // namespace KXImageIO
