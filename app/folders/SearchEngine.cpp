#include "SearchEngine.h"

#include "IVImage.h"
#include "ImageProperties.h"
#include "describingKeys.h"

#include <algorithm>
#include <map>

namespace {

const QStringList searchedProperties = [] {
    QStringList keys(describingKeys.begin(), describingKeys.end());
    return keys += {IVImageAperturePropKey, IVImageImageOrientationPropKey, IVImageColorSpaceNamePropKey,
               IVImageColorProfileNamePropKey};
}();

// Texts from some systems hold accents as characters of their own.
QString normalized(const QString &text)
{
    return text.normalized(QString::NormalizationForm_C);
}

class Terms {
public:
    explicit Terms(const QString &searchKey)
        : m_terms(normalized(searchKey).split(' ', Qt::SkipEmptyParts))
    {
        m_terms.prepend(normalized(searchKey));
    }

    bool match(const QString &text) const
    {
        const QString searched = normalized(text);
        return std::ranges::any_of(
            m_terms, [&](const QString &term) { return searched.contains(term, Qt::CaseInsensitive); });
    }

    bool matchMetadata(const IVImage &image) const
    {
        const Edits edits = image.facts().edits;
        return std::ranges::any_of(edits.keywords, [&](const QString &keyword) { return match(keyword); })
            || std::ranges::any_of(edits.tags, [&](const KXColorTag &tag) { return match(tag.name); })
            || std::ranges::any_of(searchedProperties,
                [&](const QString &key) { return match(image.propertyForName(key).toString()); });
    }

private:
    QStringList m_terms;
};

} // namespace

bool SearchEngine::isFilterEnabled() const
{
    return mode != All && (!usesText() || !searchKey.isEmpty());
}

FileCost SearchEngine::cost() const
{
    if (!isFilterEnabled() || mode == Name || mode == Selected)
        return FileCost::Nothing;
    return FileCost::Metadata; // which also tell whose edits others have left behind
}

bool SearchEngine::isImageFiltered(const IVImage &image, bool isEstimate) const
{
    if (!isFilterEnabled())
        return false;
    if (usesText()) {
        const Terms terms(searchKey);
        const bool isNameMatch = mode != Metadata && terms.match(image.name());
        return !isNameMatch && (mode == Name || isEstimate || !terms.matchMetadata(image));
    }
    // An estimate shows no image that must go again: somebody may select all and throw them away.
    const bool isUnread = isEstimate && !image.hasFacts();
    const Edits edits = isUnread ? image.edits() : image.facts().edits;
    switch (mode) {
    case RatedFive:
        return edits.rating < 5;
    case Rated:
        return edits.rating <= 0;
    case Unrated:
        return isUnread || edits.rating > 0;
    case RatedTwoOrMore:
        return edits.rating < 2;
    case RatedThreeOrMore:
        return edits.rating < 3;
    case RatedFourOrMore:
        return edits.rating < 4;
    case Flagged:
        return !edits.flagged;
    case Modified:
        return !edits.isModified();
    case WithLocation:
        return isUnread ? !edits.location : !image.geoLocation();
    default:
        return false;
    }
}
