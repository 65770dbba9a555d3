/*
 * Serves a picture from a file held whole, whose bytes Qt's reader goes over in place.
 */
#pragma once

#include "SystemImageSource.h"
#include "WholeFile.h"

#include <QBuffer>
#include <QImageReader>
#include <string_view>

// The first picture of any format that an installed plug-in of Qt reads.
class PluginPicture : public KXImageIO::SystemImageSource {
public:
    explicit PluginPicture(KXImageIO::IOStream &stream);

    static bool check(std::string_view header);

    std::string type() const override { return "public." + m_reader.format().toStdString(); }
    int count() const override { return 1; }
    Picture picture(int index, const KXImageIO::ImageLoadFlags &flags, const std::stop_token &stop) override;

private:
    // The order matters: the bytes belong to the file and the buffer points to them, so the file
    // must be made first and go last.
    KXImageIO::WholeFile m_file;
    QByteArray m_bytes;
    QBuffer m_buffer{&m_bytes};
    QImageReader m_reader;
};
