/*
 * Draws a notice of icon, title and advice in the middle of the widget. setNotice stores the
 * texts, shows or hides the widget and asks for a repaint; paintEvent then measures both texts at
 * the current width and centres the whole stack by its height.
 */
#include "EmptyView.h"

#include "icon.h"
#include "theme.h"

#include <QPainter>

namespace {

constexpr int iconSide = 48;

} // namespace

EmptyView::EmptyView(std::function<QColor()> color, QWidget *parent)
    : QWidget(parent)
    , m_color(std::move(color))
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    hide();
}

void EmptyView::setNotice(const Notice &notice)
{
    m_notice = notice;
    setAccessibleName(notice.title);
    setVisible(!notice.title.isEmpty());
    update();
}

void EmptyView::paintEvent(QPaintEvent *)
{
    QFont titleFont = font();
    titleFont.setPointSizeF(titleFont.pointSizeF() * 1.25);
    titleFont.setBold(true);
    const QRect room = rect().adjusted(look::margin, 0, -look::margin, 0);
    constexpr int flags = Qt::AlignHCenter | Qt::AlignTop | Qt::TextWordWrap;
    const int titleHeight = QFontMetrics(titleFont).boundingRect(room, flags, m_notice.title).height();
    const int adviceTop = titleHeight + look::spacing / 2;
    // Text 60 high gets the icon only in a view higher than 60 + 2 * 48 = 156.
    const int textHeight = adviceTop + fontMetrics().boundingRect(room, flags, m_notice.advice).height();
    // A strip has room for the words only.
    const int iconHeight = height() > textHeight + 2 * iconSide ? iconSide + look::margin : 0;
    const int top = (height() - iconHeight - textHeight) / 2;

    QPainter painter(this);
    const QColor color = m_color();
    if (iconHeight > 0)
        icon(m_notice.icon, faded(color, 0.55F))
            .paint(&painter, (width() - iconSide) / 2, top, iconSide, iconSide);
    painter.setPen(faded(color, 0.85F));
    // Drawn before the title because the painter still has the widget's own font, which the advice
    // was measured with.
    painter.drawText(room.translated(0, top + iconHeight + adviceTop), flags, m_notice.advice);
    painter.setPen(color);
    painter.setFont(titleFont);
    painter.drawText(room.translated(0, top + iconHeight), flags, m_notice.title);
}
