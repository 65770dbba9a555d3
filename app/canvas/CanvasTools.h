#pragma once

#include <memory>

#include <QColor>
#include <QList>
#include <QObject>

class CanvasTool;
class CommandTarget;
class ImageViewCanvas;

// The tools of a window, be it the viewer with its one canvas or the browser with the cells of its image
// pane. Menus, toolbars and the inspector's panels reach the pictures through this, and know no canvas.
class CanvasTools : public QObject {
    Q_OBJECT
public:
    enum class Tool { Hand, ColorPicker };

    // For the canvases' owner. They leave by themselves.
    void addCanvas(ImageViewCanvas &canvas);
    void addToolCommands(CommandTarget &target);

    // Whether a picture is in sight to use a tool on.
    bool hasPicture() const;

    Tool tool() const { return m_tool; }
    void setTool(Tool tool);
    bool isToolActive() const { return m_tool != Tool::Hand; }
    void abortTool() { setTool(Tool::Hand); }

    // Pictures appear without their adjustments.
    bool showsOriginal() const { return m_showsOriginal; }
    void setShowOriginal(bool original);

Q_SIGNALS:
    void changed(); // anything that can be asked here
    // Colours are those before adjustments, in sRGB.
    void pixelColor(const QColor &color); // under the picker
    void selectedPixelColor(const QColor &color); // by a click; the hand is back by then

private:
    std::shared_ptr<CanvasTool> makeTool(ImageViewCanvas &canvas);
    void prepareDrawable(ImageViewCanvas &canvas) const;

    QList<ImageViewCanvas *> m_canvases;
    Tool m_tool = Tool::Hand;
    bool m_showsOriginal = false;
};
