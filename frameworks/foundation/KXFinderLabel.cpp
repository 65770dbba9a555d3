/*
 * Looks up the names and gradients of the labels, finds and changes the tags that are labels, and
 * paints them. Tags are judged in two ways here: for showing, a colour from 1 to 7 is enough, but
 * containsLabel() and changeColorTag() go by isLabel(), which also wants the colour's own name. So
 * a tag "Holiday" with colour 6 is shown in red, yet isn't removed as a label.
 */
#include "KXFinderLabel.h"

#include <algorithm>

#include <QPainter>

#include "text.h"

namespace {

struct Label {
    const char *name;
    QColor lower;
    QColor upper;
};

// The index is the label's number, the same that tags store, so the order must stay.
const Label labels[] = {
    {"None", Qt::transparent, Qt::transparent},
    {"Gray", {168, 168, 168}, {207, 207, 207}},
    {"Green", {164, 221, 61}, {206, 238, 152}},
    {"Purple", {206, 131, 218}, {229, 188, 236}},
    {"Blue", {57, 162, 255}, {160, 212, 255}},
    {"Yellow", {242, 220, 60}, {251, 245, 151}},
    {"Red", {255, 77, 87}, {255, 156, 156}},
    {"Orange", {255, 164, 58}, {255, 206, 145}},
};

const Label &labelAt(int label)
{
    return labels[label > 0 && label <= KXFinderLabel::count ? label : 0];
}

bool isNamed(const KXColorTag &tag, const QString &name)
{
    return tag.name.compare(name, Qt::CaseInsensitive) == 0;
}

bool isLabel(const KXColorTag &tag)
{
    // Without the first test, a tag that has no colour and any other name would pass, as both
    // sides would be 0.
    return tag.color != 0 && KXFinderLabel::labelForLocalizedName(tag.name) == tag.color;
}

} // namespace

QString KXFinderLabel::localizedNameForLabel(int label)
{
    return text(labelAt(label).name);
}

int KXFinderLabel::labelForLocalizedName(const QString &name)
{
    for (int label = 1; label <= count; ++label) {
        const KXColorTag tag{name, label};
        if (isNamed(tag, labels[label].name) || isNamed(tag, localizedNameForLabel(label)))
            return label;
    }
    return 0;
}

QColor KXFinderLabel::colorForLabel(int label)
{
    return labelAt(label).lower;
}

QList<KXColorTag> KXFinderLabel::filteredLabelsFromTags(const QList<KXColorTag> &tags)
{
    QList<KXColorTag> colored;
    std::copy_if(tags.begin(), tags.end(), std::back_inserter(colored),
        [](const KXColorTag &tag) { return tag.color > 0 && tag.color <= count; });
    constexpr qsizetype mostSeen = 20; // side by side; a stranger's file may have a hundred thousand
    // Cut at the front, since the last colour stands for all in labelOfTags().
    return colored.last(std::min(colored.size(), mostSeen));
}

int KXFinderLabel::labelOfTags(const QList<KXColorTag> &tags)
{
    const QList<KXColorTag> colored = filteredLabelsFromTags(tags);
    return colored.isEmpty() ? 0 : colored.last().color;
}

bool KXFinderLabel::containsLabel(const QList<KXColorTag> &tags, int label)
{
    return std::any_of(tags.begin(), tags.end(),
        [label](const KXColorTag &tag) { return tag.color == label && isLabel(tag); });
}

QList<KXColorTag> KXFinderLabel::changeColorTag(const QList<KXColorTag> &tags, int label, Operation operation)
{
    QList<KXColorTag> result = tags;
    if (label == 0) {
        result.removeIf(isLabel);
        return result;
    }
    const KXColorTag wanted{localizedNameForLabel(label), label};
    // A tag of this name is taken over, whatever its letter case or colour, so that the name isn't
    // there twice: "red" without a colour becomes "Red" with 6.
    const auto named = std::find_if(
        result.begin(), result.end(), [&](const KXColorTag &tag) { return isNamed(tag, wanted.name); });
    // Not the same as the search above: a label may bear the English name while the wanted one is
    // in the user's language. Then nothing is added.
    const bool isThere = containsLabel(tags, label);
    if (operation == Operation::Remove || (operation == Operation::Toggle && isThere))
        result.removeIf([&](const KXColorTag &tag) { return tag.color == label && isLabel(tag); });
    else if (named != result.end())
        *named = wanted;
    else if (!isThere)
        result.append(wanted);
    return result;
}

void KXFinderLabel::drawFinderLabel(QPainter &painter, int label, const QRectF &rect, bool roundEnds)
{
    if (label <= 0 || label > count)
        return;
    QLinearGradient gradient(rect.topLeft(), rect.bottomLeft());
    gradient.setColorAt(0, labels[label].upper);
    gradient.setColorAt(1, labels[label].lower);
    if (!roundEnds) {
        painter.fillRect(rect, gradient);
        return;
    }
    constexpr double largestRadius = 6.5;
    constexpr double line = 0.5;
    const double radius = std::min({rect.width() / 2, rect.height() / 2, largestRadius});
    // The pen paints half its width on each side of the path. Drawn a quarter further in, with the
    // radius less by as much, the line ends exactly at the edge of the rectangle.
    const QRectF middleOfLine = rect.adjusted(line / 2, line / 2, -line / 2, -line / 2);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(labels[label].lower, line));
    painter.setBrush(gradient);
    painter.drawRoundedRect(middleOfLine, radius - line / 2, radius - line / 2);
    painter.restore();
}

void KXFinderLabel::drawColorTags(
    QPainter &painter, const QList<KXColorTag> &tags, const QRectF &rect, bool roundEnds)
{
    if (tags.isEmpty())
        return;
    const double height = rect.height();
    // The bar ends where the leftmost dot begins. With three tags and a height of 10 it is 15
    // shorter, and the two dots start 10 and 15 from the right.
    const double dots = tags.size() > 1 ? tags.size() * height / 2 : 0;
    drawFinderLabel(painter, tags.last().color, rect.adjusted(0, 0, -dots, 0), roundEnds);
    for (int i = 0; i < tags.size() - 1; ++i) {
        const QRectF dot(rect.right() - height - i * height / 2, rect.y(), height, height);
        drawFinderLabel(painter, tags[i].color, dot, roundEnds);
    }
}
