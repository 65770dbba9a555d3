#include "BrowserOutlineCell.h"

#include "FileNameValidator.h"
#include "FontsAndColorsPrefs.h"
#include "SidebarModel.h"
#include "text.h"
#include "theme.h"

#include <QAbstractItemView>
#include <QHelpEvent>
#include <QLineEdit>
#include <QPainter>
#include <QTextDocument>
#include <QToolTip>

namespace {

constexpr int smallestLine = 16;
constexpr int aroundLine = 8;
constexpr int tagsOverhang = 3; // beyond the name, on both sides
constexpr int rightMargin = 6; // keeps names and tags within the selection's round ends

int lineHeight(const QFont &font)
{
    return std::max(smallestLine, QFontMetrics(font).height());
}

// All tags but the last are dots at the right end.
int widthOfDots(const QList<KXColorTag> &tags, const QFont &font)
{
    return tags.size() > 1 ? int(tags.size()) * lineHeight(font) / 2 : 0;
}

// The dots take at most half of the name's room.
QList<KXColorTag> tagsOf(const QStyleOptionViewItem &row, const QRect &text)
{
    auto tags = row.index.data(SidebarModel::ColorTagsRole).value<QList<KXColorTag>>();
    while (!tags.isEmpty() && 2 * widthOfDots(tags, row.font) >= text.width() - rightMargin)
        tags.removeFirst();
    return tags;
}

QRect nameRect(const QRect &text, const QStyleOptionViewItem &row)
{
    return text.adjusted(0, 0, -rightMargin - widthOfDots(tagsOf(row, text), row.font), 0);
}

} // namespace

void BrowserOutlineCell::drawText(QPainter &painter, const QStyleOptionViewItem &row, const QRect &rect) const
{
    QStyleOptionViewItem name = row;
    if (SidebarModel::isHeading(row.index)) {
        // The usual grey of titles is too weak on the sidebar's own.
        name.palette.setColor(QPalette::Text, faded(row.palette.color(QPalette::WindowText), 0.7F));
        return KXImageTextFieldCell::drawText(painter, name, rect.adjusted(0, headingSpace, 0, 0));
    }
    if (const QList<KXColorTag> tags = tagsOf(row, rect); !tags.isEmpty()) {
        const int height = lineHeight(row.font);
        const QRect bar(rect.x() - tagsOverhang, rect.y() + (rect.height() - height) / 2,
            rect.width() - rightMargin + 2 * tagsOverhang, height);
        KXFinderLabel::drawColorTags(painter, tags, bar, true);
        // All labels are light, also in a dark window.
        for (const auto role : {QPalette::Text, QPalette::HighlightedText})
            name.palette.setBrush(role, lightPalette().text());
    }
    KXImageTextFieldCell::drawText(painter, name, nameRect(rect, row));
}

QSize BrowserOutlineCell::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const int height = lineHeight(FontsAndColorsPrefs::sharedPrefs().sidebarFont()) + aroundLine;
    return {option.rect.width(), SidebarModel::isHeading(index) ? height + headingSpace : height};
}

// Tells the whole of a name that doesn't fit.
bool BrowserOutlineCell::helpEvent(
    QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option, const QModelIndex &index)
{
    if (event->type() != QEvent::ToolTip || !index.isValid())
        return false;
    QStyleOptionViewItem row = option;
    initStyleOption(&row, index);
    if (row.fontMetrics.horizontalAdvance(row.text) <= nameRect(textRect(option, index), row).width())
        return false;
    QToolTip::showText(event->globalPos(), row.text, view->viewport(), option.rect);
    return true;
}

// With a frame, and with the colours of a field in place of the sidebar's.
QWidget *BrowserOutlineCell::createEditor(
    QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &index) const
{
    auto *field = new QLineEdit(parent);
    field->setAccessibleName(text("Name"));
    new FileNameValidator(*field);
    QPalette colors;
    colors.setBrush(QPalette::Base, QApplication::palette().base());
    field->setPalette(colors);
    field->setFont(index.data(Qt::FontRole).value<QFont>());
    return field;
}

// The name stays where it stood.
void BrowserOutlineCell::updateEditorGeometry(
    QWidget *editor, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    editor->setGeometry(textRect(option, index).adjusted(-3, 1, 1, -1));
}

// Only at first: news of the folder must not replace what the user types.
void BrowserOutlineCell::setEditorData(QWidget *editor, const QModelIndex &index) const
{
    if (!editor->isVisible())
        KXImageTextFieldCell::setEditorData(editor, index);
}
