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
    if (const auto color = colorAt(event.position()))
        Q_EMIT m_tools.pixelColor(*color);
}

void PickerTool::release(const QMouseEvent &event)
{
    if (const auto color = colorAt(event.position())) {
        m_tools.setTool(CanvasTools::Tool::Hand);
        Q_EMIT m_tools.selectedPixelColor(*color);
    }
}

std::optional<PickedColor> PickerTool::colorAt(QPointF point) const
{
    const auto pixel = m_canvas.pixelAt(point);
    if (!pixel)
        return std::nullopt;
    const auto color = [&](FilterKind kind) {
        return m_canvas.drawable()->getPixelColorAtLocation(*pixel, kind);
    };
    return PickedColor{color(FilterKind::Unadjusted), color(FilterKind::BeforeLevels),
        color(FilterKind::BeforeCurve), color(FilterKind::Full)};
}
