#include "PictureRegions.h"

#include "xmpFields.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <string_view>
#include <utility>

#include <QStringList>

namespace {

constexpr const char *regionFields[] = {
    "Xmp.mwg-rs.Regions", "Xmp.MP.RegionInfo", "Xmp.iptcExt.ImageRegion", "Xmp.acdsee-rs.Regions"};

// How the names of an area's fields end.
struct AreaFields {
    std::string_view x;
    std::string_view y;
    std::string_view width;
    std::string_view height;
    bool isMiddle; // where x and y lead, else to the corner
};
constexpr AreaFields areaFields[] = {{":x", ":y", ":w", ":h", true}, {":rbX", ":rbY", ":rbW", ":rbH", false}};
constexpr std::string_view cornerAndSize = ":Rectangle"; // all in one text
constexpr std::string_view sizeOfPicture = ":AppliedToDimensions/";

// Areas are told in parts of the picture's width and height, or in pixels.
QRectF turned(const QRectF &area, const PictureGeometry &geometry)
{
    if (std::max({area.x(), area.y(), area.width(), area.height()}) > 1)
        return geometry.transform().mapRect(area);
    const QSize from = geometry.frameSize;
    const QSize to = geometry.outputSize();
    const QTransform turn = QTransform::fromScale(from.width(), from.height()) * geometry.transform()
        * QTransform::fromScale(1.0 / to.width(), 1.0 / to.height());
    return turn.mapRect(area);
}

QString textOf(double number)
{
    return QString::number(number, 'g', 6);
}

class Fields {
public:
    explicit Fields(Exiv2::XmpData &xmp)
        : m_xmp(xmp)
    {
    }

    void turnArea(const std::string &area, const AreaFields &fields, const PictureGeometry &geometry)
    {
        const std::string keys[] = {area + std::string(fields.x), area + std::string(fields.y),
            area + std::string(fields.width), area + std::string(fields.height)};
        QRectF rect(number(keys[0]), number(keys[1]), number(keys[2]), number(keys[3]));
        if (fields.isMiddle)
            rect.translate(-rect.width() / 2, -rect.height() / 2);
        rect = turned(rect, geometry);
        const QPointF place = fields.isMiddle ? rect.center() : rect.topLeft();
        const double numbers[] = {place.x(), place.y(), rect.width(), rect.height()};
        for (size_t i = 0; i < std::size(keys); ++i)
            set(keys[i], textOf(numbers[i]));
    }

    void turnRectangle(const std::string &key, const PictureGeometry &geometry)
    {
        const QStringList numbers = text(key).split(',');
        if (numbers.size() != 4)
            return;
        const QRectF rect = turned(
            {numbers[0].toDouble(), numbers[1].toDouble(), numbers[2].toDouble(), numbers[3].toDouble()},
            geometry);
        const QStringList texts{
            textOf(rect.x()), textOf(rect.y()), textOf(rect.width()), textOf(rect.height())};
        set(key, texts.join(", "));
    }

    // Only where there is one.
    void set(const std::string &key, const QString &text)
    {
        if (const auto field = m_xmp.findKey(Exiv2::XmpKey(key)); field != m_xmp.end())
            field->setValue(text.toStdString());
    }

private:
    QString text(const std::string &key) const
    {
        const auto field = m_xmp.findKey(Exiv2::XmpKey(key));
        return field != m_xmp.end() ? QString::fromStdString(field->toString()) : QString();
    }
    double number(const std::string &key) const { return text(key).toDouble(); }

    Exiv2::XmpData &m_xmp;
};

} // namespace

bool isCut(const PictureGeometry &geometry)
{
    return geometry.angle != 0 || geometry.shownRect().size() != geometry.frameSize;
}

void turnRegions(Exiv2::XmpData &xmp, const PictureGeometry &geometry)
{
    if (isCut(geometry)) {
        for (const char *field : regionFields)
            removeXMP(xmp, field);
        return;
    }
    if (geometry.transform().isIdentity())
        return;
    Fields fields(xmp);
    for (const Exiv2::Xmpdatum &datum : Exiv2::XmpData(xmp)) {
        const std::string key = datum.key();
        if (std::ranges::none_of(regionFields, [&](const char *field) { return isXMPPart(key, field); }))
            continue;
        if (key.find(sizeOfPicture) != std::string::npos) {
            const QSize size = geometry.outputSize();
            if (key.ends_with(":w") || key.ends_with(":h"))
                fields.set(key, QString::number(key.ends_with(":w") ? size.width() : size.height()));
        } else if (key.ends_with(cornerAndSize)) {
            fields.turnRectangle(key, geometry);
        } else {
            for (const AreaFields &names : areaFields) {
                if (key.ends_with(names.x))
                    fields.turnArea(key.substr(0, key.size() - names.x.size()), names, geometry);
            }
        }
    }
}

std::vector<int> turnedArea(const std::vector<int> &area, const PictureGeometry &geometry)
{
    if (isCut(geometry) || area.size() < 2)
        return {};
    const QPointF middle = geometry.transform().map(QPointF(area[0], area[1]));
    std::vector<int> turned{int(std::lround(middle.x())), int(std::lround(middle.y()))};
    for (size_t i = 2; i < area.size(); ++i)
        turned.push_back(int(std::lround(area[i] * geometry.scale)));
    if (turned.size() == 4 && geometry.isTransposed())
        std::swap(turned[2], turned[3]);
    return turned;
}
