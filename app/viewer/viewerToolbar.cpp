#include "viewerToolbar.h"

#include "CommandTarget.h"
#include "KXViewerWindowController.h"
#include "ZoomController.h"
#include "text.h"

#include <QPainter>

namespace {

// The window's title, for where there is no title bar.
class TitleView : public QWidget {
public:
    explicit TitleView(QWidget &window)
    {
        setFixedSize(280, 24);
        connect(&window, &QWidget::windowTitleChanged, this, qOverload<>(&QWidget::update));
    }

private:
    void paintEvent(QPaintEvent *) override
    {
        const QString title = fontMetrics().elidedText(window()->windowTitle(), Qt::ElideMiddle, width());
        QPainter(this).drawText(rect(), Qt::AlignCenter, title);
    }
};

} // namespace

ToolbarDefinition viewerToolbar(QWidget &window)
{
    return {"Image-toolbar",
        {
            {"Navigator", text("Previous and Next"),
                {{"prevImage", "tb_back", text("Previous Image")},
                    {"nextImage", "tb_forward", text("Next Image")}}},
            {"Zoom", text("Zoom"),
                {{"zoomInMidPoint", "tb_zoomin", text("Zoom In")},
                    {"zoomOutMidPoint", "tb_zoomout", text("Zoom Out")},
                    {"actualSizeClicked", "tb_zoomeq", text("Actual Size")}}},
            {"ZoomExt", text("Fit"),
                {{"zoomToFitClicked", "tb_zoomfit", text("Fit to Window")},
                    {"zoomToFillScreenClicked", "tb_zoompano", text("Fill Window")}}},
            KXViewerWindowController::pointerToolbarItem(),
            KXViewerWindowController::rotateToolbarItem(),
            {"Space", text("Space")},
            {"Title", text("Title"), {}, [&window] { return new TitleView(window); }},
            KXViewerWindowController::shareToolbarItem(),
            {"Inspector", text("Inspector"), {{"switchInspector", "sb_info", text("Show Inspector")}}},
            {"Fullscreen", text("Fullscreen"),
                {{"toggleFullScreen", window.isFullScreen() ? "tb_exit_fullscreen" : "tb_fullscreen",
                    text("Fullscreen")}}},
        },
        {"Navigator", "Zoom", "ZoomExt", "Tools", "ToolsExt", "Space", "Share", "Inspector", "Fullscreen"}};
}

void addToolbarCommands(CommandTarget &window, ZoomController &zoom)
{
    using Mode = ZoomController::Mode;
    window.addCommand("zoomInMidPoint", [&zoom] { zoom.zoomBy(1); });
    window.addCommand("zoomOutMidPoint", [&zoom] { zoom.zoomBy(-1); });
    window.addCommand(
        "actualSizeClicked", [&zoom] { zoom.setScaleFactor(1); }, [&zoom] { return !zoom.isActualSize(); });
    const auto addMode = [&](const QString &name, Mode mode) {
        window.addCommand(
            name, [&zoom, mode] { zoom.setMode(mode); }, [&zoom, mode] { return zoom.mode() != mode; });
    };
    addMode("zoomToFitClicked", Mode::Fit);
    addMode("zoomToFillScreenClicked", Mode::FillScreen);
}
