#pragma once

#include "SystemImageSource.h"
#include "WholeFile.h"

#include <QBuffer>
#include <QImageReader>
#include <string_view>

// GIF and icons, read by Qt.
class QtPictures : public KXImageIO::SystemImageSource {
public:
    explicit QtPictures(KXImageIO::IOStream &stream);

    static bool check(std::string_view header);
    // Qt refuses pictures above 256 MB, unless it is told what the program can hold.
    static void liftSizeLimit();

    std::string type() const override { return m_type; }
    int count() const override { return m_count; }
    Picture picture(int index, const KXImageIO::ImageLoadFlags &flags, const std::stop_token &stop) override;

private:
    KXImageIO::WholeFile m_file;
    QByteArray m_bytes;
    QBuffer m_buffer;
    QImageReader m_reader;
    std::string m_type;
    int m_count = 0;
};
