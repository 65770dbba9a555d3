#include "KXView.h"

#include <QPainter>

#include "theme.h"

KXView::KXView(Qt::Edges lines, QWidget *parent)
    : QWidget(parent)
    , m_lines(lines)
{
    setAutoFillBackground(true);
}

void KXView::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    const QColor color = separatorColor(palette());
    const std::pair<Qt::Edge, QRect> lines[] = {
        {Qt::TopEdge, {0, 0, width(), 1}},
        {Qt::BottomEdge, {0, height() - 1, width(), 1}},
        {Qt::LeftEdge, {0, 0, 1, height()}},
        {Qt::RightEdge, {width() - 1, 0, 1, height()}},
    };
    for (const auto &[edge, line] : lines) {
        if (m_lines.testFlag(edge))
            painter.fillRect(line, color);
    }
}
