#include "StoredEdits.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "ExtendedAttributes.h"
#include "FinderInfo.h"
#include "IVImageStandardFilters.h"
#include "PropertyList.h"
#include "kxBoolValue.h"

namespace fs = std::filesystem;

namespace {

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

QVariant rating(const Edits &edits)
{
    return edits.rating ? QVariant(double(edits.rating)) : QVariant();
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
    QVariant (*stored)(const Edits &); // invalid: no attribute
    void (*read)(const QVariant &, Edits &); // may throw std::invalid_argument
};

const Group groups[] = {
    {AttributeNames::orientation, [](const Edits &edits) { return framesToStored(edits, orientation); },
        [](const QVariant &value, Edits &edits) { readFrames(value, edits, readOrientation); }},
    {AttributeNames::crop, [](const Edits &edits) { return framesToStored(edits, crop); },
        [](const QVariant &value, Edits &edits) { readFrames(value, edits, readCrop); }},
    {AttributeNames::iptc, iptc,
        [](const QVariant &value, Edits &edits) { edits.iptc = inside(value).toMap(); }},
    {AttributeNames::location, location, readLocation},
    {AttributeNames::adjustments, adjustments, readAdjustments},
    {AttributeNames::flag, [](const Edits &edits) -> QVariant { return edits.flagged ? "YES" : "NO"; },
        [](const QVariant &value, Edits &edits) { edits.flagged = kxBoolValue(value.toString()); }},
    {AttributeNames::rating, rating,
        [](const QVariant &value, Edits &edits) { edits.rating = int(std::lround(value.toDouble())); }},
    {AttributeNames::keywords, keywords,
        [](const QVariant &value, Edits &edits) { edits.keywords = PropertyList::texts(value); }},
    {AttributeNames::colorTags, tags,
        [](const QVariant &value, Edits &edits) { edits.tags = KXColorTag::fromStored(value); }},
};

// False for what makes no sense, which changes nothing.
bool readGroup(const Group &group, const QByteArray &bytes, Edits &edits)
{
    const QVariant value = PropertyList::read(bytes);
    try {
        if (value.isValid())
            group.read(value, edits);
        return value.isValid();
    } catch (const std::invalid_argument &) {
        return false;
    }
}

} // namespace

StoredEdits StoredEdits::read(const fs::path &file, const Edits &known)
{
    std::map<QByteArray, QByteArray> attributes;
    try {
        attributes = ExtendedAttributes(file).all();
    } catch (const fs::filesystem_error &) {
        return {.edits = known, .isEmpty = false, .isUnread = true};
    }
    StoredEdits stored;
    for (const Group &group : groups) {
        const auto found = attributes.find(group.attribute);
        if (found == attributes.end())
            continue;
        stored.isEmpty = false;
        if (readGroup(group, found->second, stored.edits))
            stored.attributes.insert(found->first);
    }
    stored.edits.tags = FinderInfo::withLabel(stored.edits.tags, attributes[FinderInfo::attribute]);
    return stored;
}

QVariant StoredEdits::value(const QByteArray &attribute, const Edits &edits)
{
    const auto group =
        std::ranges::find_if(groups, [&](const Group &group) { return attribute == group.attribute; });
    return group != std::end(groups) ? group->stored(edits) : QVariant();
}

std::map<QByteArray, QVariant> StoredEdits::changes(const Edits &from, const Edits &to)
{
    std::map<QByteArray, QVariant> changes;
    for (const Group &group : groups) {
        const QVariant value = group.stored(to);
        if (value != group.stored(from))
            changes[group.attribute] = value;
    }
    return changes;
}
