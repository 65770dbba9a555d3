#include "Atlas.h"

#include "MapRegion.h"

#include <algorithm>

#include <QFile>

namespace {

constexpr int lastZoomOfNames = 12;

QString searchKeyOf(const QString &name)
{
    // Letters whose stroke is no accent to Unicode.
    constexpr QStringView struck = u"øłđðħı’‘";
    constexpr QStringView plain = u"olddhi''";
    QString key;
    for (const QChar letter : name.normalized(QString::NormalizationForm_KD).toCaseFolded()) {
        const qsizetype index = letter.unicode() < 128 ? -1 : struck.indexOf(letter);
        if (letter == u'ß')
            key += u"ss";
        else if (!letter.isMark())
            key += index < 0 ? letter : plain[index];
    }
    return key;
}

// The data is the program's own, and trusted.
class AtlasReader {
public:
    AtlasReader()
    {
        QFile file(":/map/atlas.bin");
        if (file.open(QIODevice::ReadOnly))
            m_data = qUncompress(file.readAll());
        m_next = m_data.constData();
    }

    std::vector<Atlas::Line> lines()
    {
        std::vector<Atlas::Line> lines(number());
        for (Atlas::Line &line : lines) {
            line.positions.resize(number());
            QPoint sum;
            for (QPointF &position : line.positions)
                position = positionOfPlace(sum += place());
            line.bounds = line.positions.boundingRect();
        }
        return lines;
    }

    std::vector<Atlas::Name> names()
    {
        std::vector<Atlas::Name> names(number());
        for (Atlas::Name &name : names) {
            const QString title = string();
            name = {title, searchKeyOf(title), string(), positionOfPlace(place()), number(), number()};
        }
        return names;
    }

private:
    static QPointF positionOfPlace(QPoint place) { return positionOf({place.y() / 1e3, place.x() / 1e3}); }

    int number()
    {
        int value = 0;
        for (int shift = 0;; shift += 7) {
            value |= (*m_next & 127) << shift;
            if (!(*m_next++ & 128))
                return (value >> 1) ^ -(value & 1);
        }
    }

    QPoint place() { return {number(), number()}; }

    QString string()
    {
        const int length = number();
        m_next += length;
        return QString::fromUtf8(m_next - length, length);
    }

    QByteArray m_data;
    const char *m_next;
};

} // namespace

bool Atlas::Name::hasRoomAt(int zoom) const
{
    return zooms >> std::min(zoom, lastZoomOfNames) & 1;
}

Atlas::Atlas()
    : earth(QImage(":/map/earth.jpg").convertToFormat(QImage::Format_RGB32))
{
    AtlasReader reader;
    land = reader.lines();
    borders = reader.lines();
    countries = reader.names();
    towns = reader.names();
}

std::vector<Atlas::Name> Atlas::findTowns(const QString &beginning, size_t most) const
{
    const QString key = searchKeyOf(beginning.trimmed());
    std::vector<Name> found;
    for (const bool isWhole : {true, false}) {
        for (const Name &town : towns) {
            if (key.isEmpty() || found.size() == most)
                break;
            if (town.searchKey.startsWith(key) && (town.searchKey.size() == key.size()) == isWhole)
                found.push_back(town);
        }
    }
    return found;
}
