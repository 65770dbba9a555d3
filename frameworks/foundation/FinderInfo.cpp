#include "FinderInfo.h"

#include <algorithm>

#include "KXFinderLabel.h"

namespace {

// Three bits of the flags.
constexpr int labelByte = 9;
constexpr int labelBits = 0x0E;

} // namespace

bool FinderInfo::isEmpty(const QByteArray &info)
{
    return info.count('\0') == info.size();
}

int FinderInfo::label(const QByteArray &info)
{
    return info.size() > labelByte ? (info[labelByte] & labelBits) >> 1 : 0;
}

QByteArray FinderInfo::withoutLabel(QByteArray info)
{
    if (info.size() > labelByte)
        info[labelByte] = char(info[labelByte] & ~labelBits);
    return info;
}

QList<KXColorTag> FinderInfo::withLabel(QList<KXColorTag> tags, const QByteArray &info)
{
    const int number = label(info);
    if (number != 0 && std::ranges::find(tags, number, &KXColorTag::color) == tags.end())
        tags.append({KXFinderLabel::localizedNameForLabel(number), number});
    return tags;
}
