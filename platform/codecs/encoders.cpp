#include "encoders.h"

#include "text.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <stdexcept>

#include <QCryptographicHash>
#include <QIODevice>

FrameRows::FrameRows(const OutputPicture::Frame &frame, int bandHeight)
    : m_frame(frame)
    , m_bandHeight(bandHeight)
{
}

const uint8_t *FrameRows::pixels(int y)
{
    if (const int top = y - y % m_bandHeight; top != m_top) {
        m_band = {};
        m_band = m_frame.rows(top, std::min(m_bandHeight, m_frame.size.height() - top));
        if (m_band.isNull())
            throw std::bad_alloc();
        m_top = top;
    }
    return m_band.constScanLine(y - m_top);
}

QByteArray FrameRows::packed(int y, std::initializer_list<Channel> channels)
{
    const uint8_t *const row = pixels(y);
    const size_t width = m_frame.size.width();
    const size_t step = channels.size();
    QByteArray result(qsizetype(width * step), Qt::Uninitialized);
    char *first = result.data();
    for (const Channel channel : channels) {
        for (size_t x = 0; x < width; ++x)
            first[x * step] = char(row[x * 4 + channel]);
        ++first;
    }
    return result;
}

QByteArray FrameRows::packed(int y, bool withAlpha)
{
    return withAlpha ? packed(y, {Red, Green, Blue, Alpha}) : packed(y, {Red, Green, Blue});
}

bool CallbackOutput::write(const void *data, size_t size) noexcept
{
    try {
        writeAll(device, QByteArrayView(static_cast<const char *>(data), qsizetype(size)));
        return true;
    } catch (const std::exception &) {
        m_failure = std::current_exception();
        return false;
    }
}

void CallbackOutput::check(bool success) const
{
    if (m_failure)
        std::rethrow_exception(m_failure);
    if (!success)
        throw std::runtime_error(text("The picture can't be written in this format").toStdString());
}

// A disk that fills up takes a part first, and tells why when it is given the rest.
void writeAll(QIODevice &device, QByteArrayView bytes)
{
    while (!bytes.isEmpty()) {
        const qint64 count = device.write(bytes.data(), bytes.size());
        if (count <= 0)
            throw std::runtime_error(device.errorString().toStdString());
        bytes = bytes.sliced(count);
    }
}

void writeAt(QIODevice &device, qint64 position, QByteArrayView bytes)
{
    if (!device.seek(position))
        throw std::runtime_error(device.errorString().toStdString());
    writeAll(device, bytes);
}

QByteArray bigEndian(int bytes, std::initializer_list<int64_t> numbers)
{
    QByteArray result;
    for (const int64_t number : numbers) {
        for (int i = bytes - 1; i >= 0; --i)
            result += char(number >> 8 * i);
    }
    return result;
}

QByteArray littleEndian(int bytes, std::initializer_list<int64_t> numbers)
{
    QByteArray result;
    for (const int64_t number : numbers) {
        for (int i = 0; i < bytes; ++i)
            result += char(number >> 8 * i);
    }
    return result;
}

int64_t checkedLength(int64_t bytes)
{
    if (bytes > UINT32_MAX)
        throw std::runtime_error(text("The picture is too large for this format").toStdString());
    return bytes;
}

int dotsPerMeter(int dotsPerInch)
{
    return int(std::lround(dotsPerInch / 0.0254));
}

QByteArray photoshopResource(PhotoshopResource kind, const QByteArray &data)
{
    if (data.isEmpty())
        return {};
    constexpr int noName = 0;
    const QByteArray resource = "8BIM" + bigEndian(2, {int(kind), noName}) + bigEndian(4, {data.size()})
        + data + QByteArray(data.size() % 2, 0);
    if (kind != PhotoshopResource::IPTC)
        return resource;
    const QByteArray sum = QCryptographicHash::hash(data, QCryptographicHash::Md5);
    return resource + photoshopResource(PhotoshopResource::SumOfIPTC, sum);
}
