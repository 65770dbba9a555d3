#pragma once

#include "SystemImageSource.h"
#include "WholeFile.h"

#include <string_view>

// A PICT that consists of pixel maps in true colour, as saved photos do. Drawings are refused.
class PICTPicture : public KXImageIO::SystemImageSource {
public:
    explicit PICTPicture(KXImageIO::IOStream &stream)
        : m_file(stream)
    {
    }

    static bool check(std::string_view header);

    std::string type() const override { return "com.apple.pict"; }
    int count() const override { return 1; }
    Picture picture(int index, const KXImageIO::ImageLoadFlags &flags, const std::stop_token &stop) override;

private:
    KXImageIO::WholeFile m_file;
};
