#include "FrameKeys.h"

#include "CanvasTools.h"
#include "ImageViewCanvas.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <QShortcut>
#include <QTransform>

namespace {

// Points, so zooming in makes the steps finer, down to one pixel.
constexpr double frameStep = 5;

constexpr struct {
    Qt::Key key;
    QPoint direction;
    Qt::Edge first;
    Qt::Edge last;
} frameArrows[] = {
    {Qt::Key_Left, {-1, 0}, Qt::LeftEdge, Qt::RightEdge},
    {Qt::Key_Right, {1, 0}, Qt::LeftEdge, Qt::RightEdge},
    {Qt::Key_Up, {0, -1}, Qt::TopEdge, Qt::BottomEdge},
    {Qt::Key_Down, {0, 1}, Qt::TopEdge, Qt::BottomEdge},
};

} // namespace

FrameKeys::FrameKeys(CanvasTools &tools, QWidget &widget)
    : QObject(&widget)
    , m_tools(tools)
{
    for (const auto &arrow : frameArrows) {
        const auto add = [&](Qt::Modifiers modifiers, Qt::Edges handle) {
            m_shortcuts.append(new QShortcut(QKeyCombination(modifiers, arrow.key), &widget, &tools,
                [this, direction = arrow.direction, handle] { nudge(direction, handle); }));
        };
        add(Qt::CTRL, {});
        add(Qt::SHIFT, arrow.last);
        add(Qt::CTRL | Qt::SHIFT, arrow.first);
    }
}

void FrameKeys::setEnabled(bool enabled)
{
    for (QShortcut *shortcut : std::as_const(m_shortcuts))
        shortcut->setEnabled(enabled);
}

// Without a selection, the keys begin with the largest one.
void FrameKeys::nudge(QPoint direction, Qt::Edges handle)
{
    const double scale = m_tools.canCrop() ? m_tools.mainCanvas()->pictureTransform().m11() : 0;
    if (scale <= 0)
        return;
    const CropMarker marker = m_tools.marker();
    const QRect before = m_tools.selectedRect().isNull() ? marker.largest() : m_tools.selectedRect();
    const QPointF distance = QPointF(direction) * std::max(1.0, std::round(frameStep / scale));
    const QRect after = handle ? marker.resized(before, handle, distance) : marker.moved(before, distance);
    // An edge stops before it meets its opposite.
    m_tools.setCropFrame(!handle || after.intersects(before) ? after : before);
}
