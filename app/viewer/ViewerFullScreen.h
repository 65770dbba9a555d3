#pragma once

#include <functional>
#include <map>

#include <QObject>
#include <QTimer>

class CanvasLoader;
class FullscreenAccessoryController;
class ImageViewCanvas;
class KXViewerWindowController;
class QToolBar;

// Full screen, as a state of a viewer's window. The program's own kind leaves one monitor, or all, to the
// picture. The desktop's kind is the window as it is, with its inspector. In both, the pointer calls panels
// from the edges, which lie over the picture; that at the top has the menus, and in the desktop's kind the
// toolbar.
class ViewerFullScreen : public QObject {
    Q_OBJECT
public:
    // Makes another toolbar like the window's.
    using ToolbarMaker = std::function<QToolBar *()>;

    ViewerFullScreen(KXViewerWindowController &window, ImageViewCanvas &canvas, const CanvasLoader &loader,
        QToolBar &toolbar, ToolbarMaker makeToolbar);

    void toggle();
    bool showsPictureOnly() const { return m_kind == Kind::Own; }
    // The program's own kind, whatever the settings say.
    void setInsistsOnPicture(bool insists);

Q_SIGNALS:
    void changed(); // also by the desktop's own keys and menus

private:
    enum class Kind { None, Own, Desktop };

    bool eventFilter(QObject *watched, QEvent *event) override;
    void followWindowState();
    void chooseMonitors();
    void followPointer(QPoint point, Qt::KeyboardModifiers modifiers);
    bool isScreenToTheRight() const;
    FullscreenAccessoryController *makePanel(Qt::Edge edge) const;

    KXViewerWindowController &m_window;
    ImageViewCanvas &m_canvas;
    const CanvasLoader &m_loader;
    QToolBar &m_toolbar;
    const ToolbarMaker m_makeToolbar;
    Kind m_kind = Kind::None;
    bool m_isGranted = false; // the desktop has said that the window is in full screen
    QTimer m_patience; // until then
    bool m_insistsOnPicture = false;
    bool m_spansMonitors = false; // what the window manager was told last
    std::map<Qt::Edge, FullscreenAccessoryController *> m_panels; // those that were called
};
