#include "IVHistogramLayer.h"

#include "FontsAndColorsPrefs.h"

#include <QPainter>

#include <cmath>

namespace {

struct HistogramInk {
    IVHistogramData::Channel channel;
    IVHistogramData::Type alone;
    QColor stroke;
    QColor fill;
};

constexpr HistogramInk histogramInks[] = {
    {IVHistogramData::Channel::Red, IVHistogramData::Type::Red, {230, 41, 28}, {255, 0, 0, 64}},
    {IVHistogramData::Channel::Green, IVHistogramData::Type::Green, {41, 230, 41}, {0, 255, 0, 64}},
    {IVHistogramData::Channel::Blue, IVHistogramData::Type::Blue, {28, 122, 230}, {0, 0, 255, 64}},
    {IVHistogramData::Channel::Luminance, IVHistogramData::Type::Luminance, {170, 170, 170},
        {204, 204, 204, 153}},
};

bool isDrawn(const HistogramInk &ink, IVHistogramData::Type type)
{
    using Type = IVHistogramData::Type;
    return ink.alone == type || (type == Type::RGB && ink.alone != Type::Luminance);
}

void paintPlate(QPainter &painter, const QRectF &area)
{
    painter.setPen(QColor(Qt::gray).darker(140));
    painter.setBrush(QColor(36, 36, 38));
    painter.drawRect(area.adjusted(-0.5, -0.5, 0.5, 0.5));

    constexpr float grey = FontsAndColorsPrefs::filterGridColorComponent;
    painter.setPen(QPen(QColor::fromRgbF(grey, grey, grey, FontsAndColorsPrefs::filterGridAlpha), 0.5));
    for (int quarter = 1; quarter < 4; ++quarter) {
        const double x = area.left() + std::floor(area.width() * quarter / 4) + 0.25;
        const double y = area.top() + std::floor(area.height() * quarter / 4) + 0.25;
        painter.drawLine(QLineF(x, area.top(), x, area.bottom()));
        painter.drawLine(QLineF(area.left(), y, area.right(), y));
    }
}

void paintCounts(QPainter &painter, const QRectF &area, const IVHistogramData::Counts &counts, uint64_t max,
    const HistogramInk &ink)
{
    QPolygonF line;
    for (size_t level = 0; level < counts.size(); ++level) {
        line.append({area.left() + level + 0.5,
            area.bottom() - 0.5 - IVHistogramLayer::heightOf(counts[level], max) * (area.height() - 2)});
    }
    painter.setPen(Qt::NoPen);
    painter.setBrush(ink.fill);
    painter.drawPolygon(QPolygonF(line) << area.bottomRight() << area.bottomLeft());
    painter.setPen(QPen(ink.stroke, 1, Qt::SolidLine, Qt::FlatCap, Qt::BevelJoin));
    painter.drawPolyline(line);
}

} // namespace

void IVHistogramLayer::paint(QPainter &painter, const QRectF &area, double strength) const
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    paintPlate(painter, area);
    if (const uint64_t max = histogramData.getHistogramMaxForType(histogramType)) {
        const double opacity = painter.opacity();
        painter.setOpacity(opacity * strength);
        for (const HistogramInk &ink : histogramInks) {
            if (isDrawn(ink, histogramType))
                paintCounts(painter, area, histogramData.counts(ink.channel), max, ink);
        }
        painter.setOpacity(opacity);
        if (currentLuminance)
            painter.fillRect(
                QRectF(area.left() + *currentLuminance, area.top(), 1, area.height()), QColor(217, 217, 217));
    }
    painter.restore();
}

std::optional<int> IVHistogramLayer::luminance(const QColor &color)
{
    if (!color.isValid())
        return {};
    return (30 * color.red() + 59 * color.green() + 11 * color.blue()) / 100;
}

double IVHistogramLayer::heightOf(uint64_t count, uint64_t max)
{
    constexpr uint64_t knee = 3571;
    constexpr double kneeHeight = 0.8;
    if (max <= knee)
        return double(count) / max;
    if (count <= knee)
        return kneeHeight * count / knee;
    return kneeHeight + (1 - kneeHeight) * std::log10(1 + 9.0 * (count - knee) / (max - knee));
}
