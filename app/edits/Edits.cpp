#include "Edits.h"

#include <algorithm>
#include <cmath>

#include "IVImageStandardFilters.h"
#include "keywords.h"

namespace {

constexpr int highestRating = 5;

using Filters = std::shared_ptr<const IVImageStandardFilters>;

bool areEqual(const Filters &one, const Filters &other)
{
    return one == other || (one && other && *one == *other);
}

// Other entries tell what the keywords hold.
bool isText(const QString &key)
{
    return key != u"FKeywords" && key != u"FileKeywords";
}

// What becomes of a value when one change of it is applied to another state of it.
template <typename T> T withChange(const T &value, const T &before, const T &after)
{
    return before == after ? value : after;
}

Filters withChange(const Filters &value, const Filters &before, const Filters &after)
{
    return areEqual(before, after) ? value : after;
}

Edits::Frame withChange(const Edits::Frame &value, const Edits::Frame &before, const Edits::Frame &after)
{
    Edits::Frame result = value;
    result.orientation = withChange(value.orientation, before.orientation, after.orientation);
    if (before.crop != after.crop || before.angle != after.angle) { // which belong together
        result.crop = after.crop;
        result.angle = after.angle;
    }
    return result;
}

using Frames = std::map<int, Edits::Frame>;

Frames withChange(const Frames &value, const Frames &before, const Frames &after)
{
    const auto entry = [](const Frames &frames, int index) {
        const auto found = frames.find(index);
        return found != frames.end() ? found->second : Edits::Frame();
    };
    Frames result = value;
    for (const Frames &frames : {before, after}) {
        for (const auto &[index, frame] : frames)
            result[index] = withChange(entry(value, index), entry(before, index), entry(after, index));
    }
    std::erase_if(result, [](const auto &entry) { return entry.second == Edits::Frame(); });
    return result;
}

template <typename T> QHash<QString, T> byKey(const QList<T> &items)
{
    QHash<QString, T> result;
    for (const T &item : items)
        result.insert(keywordKey(item), item);
    return result;
}

// Entries that the change doesn't touch stay: another program may have added them.
template <typename T>
QList<T> withChange(const QList<T> &value, const QList<T> &before, const QList<T> &after)
{
    if (value == before)
        return after;
    const QHash<QString, T> old = byKey(before);
    const QHash<QString, T> present = byKey(after);
    QList<T> result;
    for (const T &item : value) {
        if (const QString key = keywordKey(item); !old.contains(key) || present.contains(key))
            result.append(item);
    }
    for (const T &item : after) {
        if (const auto known = old.constFind(keywordKey(item)); known == old.cend() || *known != item)
            result.append(item);
    }
    return withoutDuplicates(result);
}

QVariantMap withChange(const QVariantMap &value, const QVariantMap &before, const QVariantMap &after)
{
    QVariantMap result = value;
    for (const QString &key : before.keys() + after.keys()) {
        if (before.value(key) == after.value(key))
            continue;
        if (after.contains(key))
            result[key] = after[key];
        else
            result.remove(key);
    }
    return result;
}

} // namespace

Edits::Frame Edits::frame(int index) const
{
    const auto entry = [this](int index) {
        const auto found = frames.find(index);
        return found != frames.end() ? found->second : Frame();
    };
    Frame frame = entry(index);
    const Frame all = entry(AllFrames);
    if (!frame.orientation)
        frame.orientation = all.orientation;
    if (frame.crop)
        return frame;
    frame.crop = all.crop;
    if (frame.angle == 0)
        frame.angle = all.angle;
    return frame;
}

void Edits::completeOrientations(const std::vector<int> &ownOfFrames)
{
    if (frames[AllFrames].orientation)
        return;
    const int first = ownOfFrames.front();
    frames[AllFrames].orientation = first;
    for (size_t i = 1; i < ownOfFrames.size(); ++i) {
        if (ownOfFrames[i] != first && !frames[int(i)].orientation)
            frames[int(i)].orientation = ownOfFrames[i];
    }
}

bool Edits::looksLike(const Edits &other) const
{
    return frames == other.frames && areEqual(filters, other.filters);
}

bool Edits::readsLike(const Edits &other) const
{
    return iptc == other.iptc && location == other.location && rating == other.rating
        && flagged == other.flagged && keywords == other.keywords && tags == other.tags;
}

bool Edits::isModified() const
{
    const QStringList texts = iptc.keys();
    return !frames.empty() || (filters && filters->isActive()) || location
        || std::any_of(texts.begin(), texts.end(), isText);
}

void Edits::discardIPTCMetadata()
{
    iptc.removeIf([](const auto &entry) { return isText(entry.key()); });
    location.reset();
}

Edits Edits::withChange(const Edits &before, const Edits &after) const
{
    Edits result = *this;
    const auto apply = [&](auto... fields) {
        ((result.*fields = ::withChange(this->*fields, before.*fields, after.*fields)), ...);
    };
    apply(&Edits::frames, &Edits::filters, &Edits::iptc, &Edits::location, &Edits::rating, &Edits::flagged,
        &Edits::keywords, &Edits::tags);
    return result;
}

void Edits::tidy()
{
    std::erase_if(frames, [](const auto &entry) { return entry.second == Frame(); });
    if (filters && *filters == IVImageStandardFilters())
        filters = nullptr;
    // What is no number differs from itself, and would never count as saved.
    iptc.removeIf([](const auto &entry) { return entry.value() != entry.value(); });
    if (location && std::isnan(location->latitude + location->longitude))
        location.reset();
    rating = std::clamp(rating, 0, highestRating);
    keywords = withoutDuplicates(keywords);
    tags = withoutDuplicates(tags);
}
