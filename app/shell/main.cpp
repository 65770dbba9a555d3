#include "ActionRouter.h"
#include "BrowserPrefs.h"
#include "DisplayPrefs.h"
#include "FontsAndColorsPrefs.h"
#include "GeneralPrefs.h"
#include "IVDirectoryRoot.h"
#include "IVEditingManager.h"
#include "IVUndoManager.h"
#include "ImageIOInitialize.h"
#include "ImageManager.h"
#include "ImageWindowController.h"
#include "VolumeTable.h"
#include "systemImages.h"
#include "text.h"
#include "theme.h"

#include <QApplication>

namespace {

// Every shared object, in start order.
struct Program {
    Program();

    Settings settings;
    GeneralPrefs generalPrefs;
    BrowserPrefs browserPrefs;
    DisplayPrefs displayPrefs;
    FontsAndColorsPrefs fontsAndColorsPrefs;
    Theme theme;
    ActionRouter actions;
    IVEditingManager edits;
    ImageManager images;
    VolumeTable volumes;
    IVDirectoryRoot folders;
    IVUndoManager undo;
};

Program::Program()
{
    const auto applyAppearance = [this] {
        const AppearanceStyle style = generalPrefs.appearanceStyle();
        theme.setDark(style == AppearanceStyle::System ? std::nullopt
                                                       : std::optional(style == AppearanceStyle::Dark));
    };
    applyAppearance();
    QObject::connect(&generalPrefs.appearanceStyle, &SettingBase::changed, &theme, applyAppearance);

    actions.addAction("toggleFullScreen", text("Fullscreen"), {Qt::Key_F11});
    actions.addAction("zoomIn", text("Zoom In"), {QKeySequence::ZoomIn, Qt::CTRL | Qt::Key_Equal});
    actions.addAction("zoomOut", text("Zoom Out"), {QKeySequence::ZoomOut});
    actions.addAction("actualSize", text("Actual Size"), {Qt::CTRL | Qt::Key_0});
    actions.addAction("zoomToFitScreen", text("Fit to Screen"), {Qt::CTRL | Qt::Key_9});
    actions.addAction("rotateLeft", text("Rotate Left"), {Qt::CTRL | Qt::Key_L});
    actions.addAction("rotateRight", text("Rotate Right"), {Qt::CTRL | Qt::Key_R});
    actions.addCommand("undo", [this] { undo.undoManager().undo(); });
    actions.addAction("undo", text("Undo"), {QKeySequence::Undo});
}

} // namespace

int main(int argc, char **argv)
{
    const QApplication application(argc, argv);
    KXImageIO::ImageIOInitialize();
    installSystemImages();
    Program program;
    if (argc < 2 || !ImageWindowController::viewerWithPath(argv[1]))
        return 1;
    return QApplication::exec();
}
