#include "PickerTool.h"

#include "CanvasTools.h"
#include "ImageViewCanvas.h"

#include <QMouseEvent>

PickerTool::PickerTool(const ImageViewCanvas &canvas, CanvasTools &tools)
    : m_canvas(canvas)
    , m_tools(tools)
{
}

void PickerTool::move(const QMouseEvent &event)
{
    if (const QColor color = colorAt(event.position()); color.isValid())
        Q_EMIT m_tools.pixelColor(color);
}

void PickerTool::release(const QMouseEvent &event)
{
    if (const QColor color = colorAt(event.position()); color.isValid()) {
        m_tools.setTool(CanvasTools::Tool::Hand);
        Q_EMIT m_tools.selectedPixelColor(color);
    }
}

QColor PickerTool::colorAt(QPointF point) const
{
    const auto pixel = m_canvas.pixelAt(point);
    return pixel ? m_canvas.drawable()->getPixelColorAtLocation(*pixel) : QColor();
}
