#include "SystemImageDestination.h"

#include <cmath>
#include <map>
#include <stdexcept>

#include <QBuffer>
#include <QImageWriter>

static const std::map<std::string, const char *> formats{
    {"public.jpeg", "jpeg"}, {"public.png", "png"}, {"public.tiff", "tiff"}};

QByteArray SystemImageDestination::encode(const QImage &image, const std::string &type, double quality)
{
    const auto format = formats.find(type);
    if (format == formats.end())
        throw std::runtime_error("Can't write " + type);
    QBuffer buffer;
    QImageWriter writer(&buffer, format->second);
    if (type == "public.jpeg")
        writer.setQuality(int(std::lround(100 * quality)));
    if (!writer.write(image))
        throw std::runtime_error(writer.errorString().toStdString());
    return buffer.data();
}
