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
    return mode != All && (!isTextMode() || !searchKey.isEmpty());
}

FileCost SearchEngine::cost() const
{
    const bool readsText = !searchKey.isEmpty() && (isTextMode() ? mode : textMode) != Name;
    const bool readsChoice = !isTextMode() && mode != Selected;
    if (!isFilterEnabled() || !(readsText || readsChoice))
        return FileCost::Nothing;
    return FileCost::Metadata; // which also tell whose edits others have left behind
}

bool SearchEngine::isImageFiltered(const IVImage &image, bool isEstimate) const
{
    return isFilterEnabled() && !(hasText(image, isEstimate) && isChosen(image, isEstimate));
}

bool SearchEngine::hasText(const IVImage &image, bool isEstimate) const
{
    if (searchKey.isEmpty())
        return true;
    const Mode place = isTextMode() ? mode : textMode;
    const Terms terms(searchKey);
    return (place != Metadata && terms.match(image.name()))
        || (place != Name && !isEstimate && terms.matchMetadata(image));
}

bool SearchEngine::isChosen(const IVImage &image, bool isEstimate) const
{
    if (isTextMode() || mode == Selected)
        return true;
    // An estimate shows no image that must go again: somebody may select all and throw them away.
    const bool isUnread = isEstimate && !image.hasFacts();
    const Edits edits = isUnread ? image.knownEdits() : image.facts().edits;
    switch (mode) {
    case RatedFive:
        return edits.rating >= 5;
    case Rated:
        return edits.rating > 0;
    case Unrated:
        return !isUnread && edits.rating <= 0;
    case RatedTwoOrMore:
        return edits.rating >= 2;
    case RatedThreeOrMore:
        return edits.rating >= 3;
    case RatedFourOrMore:
        return edits.rating >= 4;
    case Flagged:
        return edits.flagged;
    case Modified:
        return edits.isModified();
    case WithLocation:
        return isUnread ? edits.location.has_value() : image.geoLocation().has_value();
    default:
        return true;
    }
}
