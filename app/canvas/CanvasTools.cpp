#include "CanvasTools.h"

#include "CommandTarget.h"
#include "HandTool.h"
#include "ImageViewCanvas.h"
#include "PickerTool.h"

#include <algorithm>
#include <utility>

void CanvasTools::addCanvas(ImageViewCanvas &canvas)
{
    m_canvases.append(&canvas);
    canvas.setTool(makeTool(canvas));
    connect(&canvas, &ImageViewCanvas::imageDisplayed, this, [this, &canvas] {
        prepareDrawable(canvas);
        Q_EMIT changed();
    });
    connect(&canvas, &QObject::destroyed, this, [this, gone = &canvas] {
        m_canvases.removeOne(gone);
        Q_EMIT changed();
    });
}

void CanvasTools::addToolCommands(CommandTarget &target)
{
    const auto addTool = [&](const QString &name, Tool tool) {
        Command &command = target.addCommand(
            name, [=, this] { setTool(tool); }, [this] { return hasPicture(); });
        command.checked = [=, this] { return m_tool == tool; };
    };
    addTool("selectMoveTool", Tool::Hand);
    addTool("selectColorPicker", Tool::ColorPicker);
}

bool CanvasTools::hasPicture() const
{
    return std::ranges::any_of(m_canvases, &ImageViewCanvas::drawable);
}

void CanvasTools::setTool(Tool tool)
{
    if (std::exchange(m_tool, tool) == tool)
        return;
    for (ImageViewCanvas *canvas : std::as_const(m_canvases))
        canvas->setTool(makeTool(*canvas));
    Q_EMIT changed();
}

std::shared_ptr<CanvasTool> CanvasTools::makeTool(ImageViewCanvas &canvas)
{
    if (m_tool == Tool::ColorPicker)
        return std::make_shared<PickerTool>(canvas, *this);
    return std::make_shared<HandTool>(canvas);
}

void CanvasTools::setShowOriginal(bool original)
{
    if (std::exchange(m_showsOriginal, original) == original)
        return;
    for (ImageViewCanvas *canvas : std::as_const(m_canvases))
        prepareDrawable(*canvas);
    Q_EMIT changed();
}

void CanvasTools::prepareDrawable(ImageViewCanvas &canvas) const
{
    if (IVImageDrawable *drawable = canvas.drawable())
        drawable->setShowOriginal(m_showsOriginal);
}
