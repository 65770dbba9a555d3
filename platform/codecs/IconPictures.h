#pragma once

#include "SystemImageSource.h"

#include <QImage>
#include <string_view>
#include <vector>

// Icons and cursors, read by Qt. The largest picture comes first.
class IconPictures : public KXImageIO::SystemImageSource {
public:
    explicit IconPictures(KXImageIO::IOStream &stream);

    static bool check(std::string_view header);

    std::string type() const override { return m_type; }
    int count() const override { return int(m_images.size()); }
    Picture picture(int index, const KXImageIO::ImageLoadFlags &flags, const std::stop_token &stop) override;

private:
    std::string m_type;
    std::vector<QImage> m_images;
};
