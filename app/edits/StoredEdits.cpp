#include "StoredEdits.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "ExtendedAttributes.h"
#include "FinderInfo.h"
#include "IVImageStandardFilters.h"
#include "PropertyList.h"
#include "keywords.h"
#include "kxBoolValue.h"

#include <QSet>

namespace fs = std::filesystem;

namespace {

const QString textKeywords = "Exif.IPTC.Keywords";
// Set to 2 once the user's keywords are the whole list, so that those of the picture can be removed. What
// other programs add to the picture later counts, so the others are noted.
const QString areKeywordsComplete = "FKeywords";
const QString overruledKeywords = "FileKeywords";

// Orientations and crops are dictionaries by frame.
template <typename Encode> QVariant framesToStored(const Edits &edits, Encode encode)
{
    QVariantMap frames;
    for (const auto &[index, frame] : edits.frames) {
        if (const QVariant value = encode(frame); value.isValid())
            frames[QString::number(index)] = value;
    }
    return frames.isEmpty() ? QVariant() : frames;
}

void readFrames(const QVariant &value, Edits &edits, auto read)
{
    const QVariantMap frames = value.toMap();
    for (auto entry = frames.begin(); entry != frames.end(); ++entry) {
        bool isNumber = false;
        const int index = entry.key().toInt(&isNumber);
        if (isNumber && index >= Edits::AllFrames)
            read(entry.value(), edits.frames[index]);
    }
}

QVariant orientation(const Edits::Frame &frame)
{
    return frame.orientation ? QVariant(*frame.orientation) : QVariant();
}

void readOrientation(const QVariant &value, Edits::Frame &frame)
{
    const int orientation = value.toInt();
    if (orientation >= 1 && orientation <= 8)
        frame.orientation = orientation;
}

QVariant crop(const Edits::Frame &frame)
{
    QVariantMap values;
    if (frame.crop) {
        values["x"] = float(frame.crop->x());
        values["y"] = float(frame.crop->y());
        values["w"] = float(frame.crop->width());
        values["h"] = float(frame.crop->height());
    }
    if (frame.angle != 0 || frame.crop) // or a page would take that for all frames
        values["a"] = frame.angle;
    return values.isEmpty() ? QVariant() : values;
}

void readCrop(const QVariant &value, Edits::Frame &frame)
{
    // No picture is larger, and the sum of two still fits.
    constexpr double limit = 1 << 30;
    const QVariantMap values = value.toMap();
    const auto number = [&](const char *key) {
        const double number = values.value(key).toDouble();
        return std::abs(number) < limit ? number : 0;
    };
    if (number("w") >= 1 && number("h") >= 1)
        frame.crop = QRectF(number("x"), number("y"), number("w"), number("h")).toRect();
    frame.angle = number("a");
}

// Texts and adjustments are XML inside a data object.
QVariant inside(const QVariant &value)
{
    return PropertyList::read(value.toByteArray());
}

QVariant iptc(const Edits &edits)
{
    return edits.iptc.isEmpty() ? QVariant() : PropertyList::toXml(edits.iptc);
}

QVariant adjustments(const Edits &edits)
{
    return edits.filters ? PropertyList::toXml(edits.filters->toFile()) : QVariant();
}

void readAdjustments(const QVariant &value, Edits &edits)
{
    edits.filters = std::make_shared<const IVImageStandardFilters>(
        IVImageStandardFilters::fromFile(inside(value).toMap()));
}

QVariant location(const Edits &edits)
{
    if (!edits.location)
        return {};
    return QVariantMap{
        {"lat", float(edits.location->latitude)}, {"lng", float(edits.location->longitude)}, {"c", false}};
}

void readLocation(const QVariant &value, Edits &edits)
{
    const QVariantMap values = value.toMap();
    const bool isCopyOfPicture = values.value("c").toBool();
    const GeoLocation location{values["lat"].toDouble(), values["lng"].toDouble()};
    const bool isOnEarth = std::abs(location.latitude) <= 90 && std::abs(location.longitude) <= 360;
    if (values.contains("lat") && !isCopyOfPicture && isOnEarth)
        edits.location = location;
}

QVariant keywords(const Edits &edits)
{
    return edits.keywords.isEmpty() ? QVariant() : edits.keywords;
}

QVariant tags(const Edits &edits)
{
    return edits.tags.isEmpty() ? QVariant() : KXColorTag::toStored(edits.tags);
}

struct Group {
    const char *attribute;
    QVariant (*stored)(const StoredEdits &); // invalid: no attribute
    void (*read)(const QVariant &, StoredEdits &); // may throw std::invalid_argument
};

template <auto encode> QVariant encoded(const StoredEdits &stored)
{
    return encode(stored.edits);
}

template <auto decode> void decoded(const QVariant &value, StoredEdits &stored)
{
    decode(value, stored.edits);
}

QVariant rating(const StoredEdits &stored)
{
    return stored.saysRating ? QVariant(double(stored.edits.rating)) : QVariant();
}

void readRating(const QVariant &value, StoredEdits &stored)
{
    stored.edits.rating = int(std::lround(value.toDouble()));
    stored.saysRating = true;
}

QVariant flag(const StoredEdits &stored)
{
    return stored.saysFlag ? QVariant(stored.edits.flagged ? "YES" : "NO") : QVariant();
}

void readFlag(const QVariant &value, StoredEdits &stored)
{
    stored.edits.flagged = kxBoolValue(value.toString());
    stored.saysFlag = true;
}

const Group groups[] = {
    {AttributeNames::orientation,
        [](const StoredEdits &stored) { return framesToStored(stored.edits, orientation); },
        [](const QVariant &value, StoredEdits &stored) { readFrames(value, stored.edits, readOrientation); }},
    {AttributeNames::crop, [](const StoredEdits &stored) { return framesToStored(stored.edits, crop); },
        [](const QVariant &value, StoredEdits &stored) { readFrames(value, stored.edits, readCrop); }},
    {AttributeNames::iptc, encoded<iptc>,
        [](const QVariant &value, StoredEdits &stored) { stored.edits.iptc = inside(value).toMap(); }},
    {AttributeNames::location, encoded<location>, decoded<readLocation>},
    {AttributeNames::adjustments, encoded<adjustments>, decoded<readAdjustments>},
    {AttributeNames::flag, flag, readFlag},
    {AttributeNames::rating, rating, readRating},
    {AttributeNames::keywords, encoded<keywords>,
        [](const QVariant &value, StoredEdits &stored) {
            stored.edits.keywords = PropertyList::texts(value);
        }},
    {AttributeNames::colorTags, encoded<tags>,
        [](const QVariant &value, StoredEdits &stored) {
            stored.edits.tags = KXColorTag::fromStored(value);
        }},
};

// What makes no sense changes nothing.
void readGroup(const Group &group, const QByteArray &bytes, StoredEdits &stored)
{
    try {
        if (const QVariant value = PropertyList::read(bytes); value.isValid())
            group.read(value, stored);
    } catch (const std::invalid_argument &) {
    }
}

// Keywords that hold beside the user's list: those in texts and in the picture.
QStringList keywordsElsewhere(const QVariantMap &texts, const OwnValues &own)
{
    return IVTokenizeString(texts.value(textKeywords).toString()) + own.keywords;
}

bool isComplete(const QVariantMap &texts)
{
    return texts.value(areKeywordsComplete).toInt() >= 2;
}

} // namespace

StoredEdits StoredEdits::of(const Attributes &attributes)
{
    StoredEdits stored;
    for (const Group &group : groups) {
        if (const auto found = attributes.find(group.attribute); found != attributes.end())
            readGroup(group, found->second, stored);
    }
    if (const auto info = attributes.find(FinderInfo::attribute); info != attributes.end())
        stored.edits.tags = FinderInfo::withLabel(stored.edits.tags, info->second);
    stored.edits.tidy();
    return stored;
}

StoredEdits StoredEdits::read(const fs::path &file)
{
    return of(ExtendedAttributes(file).all());
}

StoredEdits::Attributes StoredEdits::partOf(const Attributes &attributes)
{
    constexpr qsizetype largest = 1 << 20; // nobody writes as much about a picture
    Attributes part;
    for (const auto &[name, value] : attributes) {
        if (value.size() > largest)
            continue;
        const bool isLabel = name == FinderInfo::attribute && FinderInfo::label(value) != 0;
        if (isLabel || std::ranges::any_of(AttributeNames::all, [&](const char *own) { return name == own; }))
            part.emplace(name, value);
    }
    return part;
}

Edits StoredEdits::over(const OwnValues &own) const
{
    Edits result = edits;
    if (!saysRating)
        result.rating = own.rating;
    QStringList more = keywordsElsewhere(edits.iptc, own);
    if (more.isEmpty())
        return result;
    if (isComplete(edits.iptc)) {
        // Without a note of them, the list is from a time when it hid all others.
        const QVariant noted = edits.iptc.value(overruledKeywords);
        QSet<QString> overruled;
        for (const QString &keyword : noted.toStringList())
            overruled.insert(keywordKey(keyword));
        more.removeIf([&](const QString &keyword) {
            return !noted.isValid() || overruled.contains(keywordKey(keyword));
        });
    }
    if (!more.isEmpty())
        result.keywords = withoutDuplicates(edits.keywords + more);
    return result;
}

StoredEdits StoredEdits::changedTo(const Edits &wanted, const OwnValues &own) const
{
    const Edits seen = over(own);
    StoredEdits result{wanted, saysRating, saysFlag || wanted.flagged != seen.flagged};
    if (wanted.rating == seen.rating)
        result.edits.rating = edits.rating;
    else
        result.saysRating = wanted.rating || own.rating;

    const bool isSameList = wanted.keywords == seen.keywords;
    if (isSameList)
        result.edits.keywords = edits.keywords;
    const QStringList others = keywordsElsewhere(wanted.iptc, own);
    const QVariantMap notes = isSameList ? edits.iptc
        : others.isEmpty()               ? QVariantMap()
                                         : QVariantMap{{areKeywordsComplete, 2},
                               {overruledKeywords, QVariantList(others.begin(), others.end())}};
    for (const QString &key : {areKeywordsComplete, overruledKeywords}) {
        result.edits.iptc.remove(key);
        if (notes.contains(key))
            result.edits.iptc[key] = notes[key];
    }
    return result;
}

StoredEdits StoredEdits::withChange(const StoredEdits &before, const StoredEdits &after) const
{
    StoredEdits result{edits.withChange(before.edits, after.edits), saysRating, saysFlag};
    if (before.saysRating != after.saysRating || before.edits.rating != after.edits.rating) {
        result.saysRating = after.saysRating;
        result.edits.rating = after.edits.rating;
    }
    if (before.saysFlag != after.saysFlag || before.edits.flagged != after.edits.flagged) {
        result.saysFlag = after.saysFlag;
        result.edits.flagged = after.edits.flagged;
    }
    return result;
}

StoredEdits StoredEdits::asRead() const
{
    Attributes attributes;
    for (const auto &[name, value] : changes({}, *this))
        attributes[name] = PropertyList::toBinary(value);
    return of(attributes);
}

std::map<QByteArray, QVariant> StoredEdits::changes(const StoredEdits &from, const StoredEdits &to)
{
    std::map<QByteArray, QVariant> changes;
    for (const Group &group : groups) {
        const QVariant value = group.stored(to);
        if (value != group.stored(from))
            changes[group.attribute] = value;
    }
    return changes;
}

std::map<QByteArray, QVariant> StoredEdits::attributesOf(const Edits &edits)
{
    return changes({}, StoredEdits().changedTo(edits, {}));
}
