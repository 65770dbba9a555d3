#include "StraightenTool.h"

#include "CanvasTools.h"
#include "ImageViewCanvas.h"
#include "PreviewCropMarker.h"
#include "text.h"

#include <utility>

#include <QApplication>
#include <QMouseEvent>

StraightenTool::StraightenTool(const ImageViewCanvas &canvas, CanvasTools &tools)
    : m_canvas(canvas)
    , m_tools(tools)
{
}

void StraightenTool::press(const QMouseEvent &event)
{
    m_line = QLineF(event.position(), event.position());
}

void StraightenTool::move(const QMouseEvent &event)
{
    if (!m_line)
        return;
    m_line->setP2(event.position());
    m_canvas.viewport()->update();
}

void StraightenTool::release(const QMouseEvent &)
{
    const auto line = std::exchange(m_line, std::nullopt);
    m_canvas.viewport()->update();
    if (!line || line->length() < QApplication::startDragDistance())
        return;
    // A line's angle counts against the clock: it is the turn that the line needs.
    m_tools.straightenBy(line->angle());
}

void StraightenTool::paint(QPainter &painter) const
{
    if (m_line)
        PreviewCropMarker::drawLine(painter, *m_line);
    else
        PreviewCropMarker::drawHint(painter, m_canvas.viewport()->rect(),
            text("Draw a line along something that should be level or upright."));
}
