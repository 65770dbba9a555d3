#pragma once

#include "SystemImageSource.h"
#include "WholeFile.h"

#include <string_view>

// The pixel maps and bitmaps of a PICT drawing of the second version, on white. Its lines, shapes and texts
// are left out.
class PICTPicture : public KXImageIO::SystemImageSource {
public:
    explicit PICTPicture(KXImageIO::IOStream &stream);

    static bool check(std::string_view header);

    std::string type() const override { return "com.apple.pict"; }
    int count() const override { return 1; }
    Picture picture(int index, const KXImageIO::ImageLoadFlags &flags, const std::stop_token &stop) override;

private:
    KXImageIO::WholeFile m_file;
};
