#pragma once

#include <functional>

#include <QObject>

class QMainWindow;
class QToolBar;

// Full screen, as a state of a viewer's window. The program's own kind leaves one monitor, or all, to the
// picture. The desktop's kind is the window as it is, with its inspector. In both, the bars come back over
// the picture while the pointer is at the top; the toolbar only in the desktop's kind.
class ViewerFullScreen : public QObject {
    Q_OBJECT
public:
    // Makes another toolbar like the window's.
    using ToolbarMaker = std::function<QToolBar *()>;

    ViewerFullScreen(QMainWindow &window, QToolBar &toolbar, ToolbarMaker makeToolbar);

    void toggle();
    bool showsPictureOnly() const { return m_kind == Kind::Own; }

Q_SIGNALS:
    void changed(); // also by the desktop's own keys and menus

private:
    enum class Kind { None, Own, Desktop };

    bool eventFilter(QObject *watched, QEvent *event) override;
    void followWindowState();
    void chooseMonitors();
    void followPointer(QPointF point);
    QWidget *makeBars() const;

    QMainWindow &m_window;
    QToolBar &m_toolbar;
    const ToolbarMaker m_makeToolbar;
    Kind m_kind = Kind::None;
    bool m_spansMonitors = false; // what the window manager was told last
    QWidget *m_bars = nullptr; // over the picture, which keeps its size that way
};
