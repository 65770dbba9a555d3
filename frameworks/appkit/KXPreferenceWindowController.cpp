#include "KXPreferenceWindowController.h"

#include <algorithm>

#include <QActionGroup>
#include <QApplication>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QToolBar>
#include <QToolButton>
#include <QVBoxLayout>

#include "KXPreferencePane.h"
#include "icon.h"
#include "text.h"

namespace {

constexpr QMargins desktopFrame(4, 34, 4, 6); // at most, around a window

// As large as its page, unless the screen is too small for that.
class PageScroller : public QScrollArea {
public:
    PageScroller(QWidget *page, const QWidget &toolbar)
        : m_toolbar(toolbar)
    {
        setFrameShape(NoFrame);
        setFocusPolicy(Qt::NoFocus);
        setWidgetResizable(true);
        setWidget(page);
    }

    QSize sizeHint() const override
    {
        const QSize room =
            screen()->availableSize().shrunkBy(desktopFrame) - QSize(0, m_toolbar.sizeHint().height());
        const QSize page = widget()->sizeHint();
        const int bar = verticalScrollBar()->sizeHint().width();
        const QSize bars(page.height() > room.height() ? bar : 0, page.width() > room.width() ? bar : 0);
        return (page + bars).boundedTo(room);
    }

private:
    bool viewportEvent(QEvent *event) override
    {
        if (event->type() == QEvent::LayoutRequest)
            updateGeometry();
        return QScrollArea::viewportEvent(event);
    }

    const QWidget &m_toolbar;
};

} // namespace

KXPreferenceWindowController::KXPreferenceWindowController(QWidget *parent)
    : KXWindow(parent)
    , m_toolbar(addToolBar(QString()))
    , m_choices(new QActionGroup(this))
    , m_page(new QWidget)
    , m_help(new QToolButton)
{
    m_toolbar->setMovable(false);
    m_toolbar->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);

    m_help->setIcon(icon("help"));
    m_help->setToolTip(text("Help"));
    connect(m_help, &QToolButton::clicked, this, [this] { Q_EMIT helpWanted(m_helpAnchor); });

    auto *column = new QVBoxLayout(m_page);
    column->addWidget(m_help, 0, Qt::AlignTrailing);
    setCentralWidget(new PageScroller(m_page, *m_toolbar));
    // The window is always as large as its page.
    layout()->setSizeConstraint(QLayout::SetFixedSize);
}

void KXPreferenceWindowController::addPreferencePane(
    KXPreferencePane *pane, const QString &title, const QString &iconName, const QString &helpAnchor)
{
    pane->setParent(m_page);
    pane->hide();
    QAction *choice = m_toolbar->addAction(icon(iconName), QString(title).replace('&', "&&"));
    choice->setCheckable(true);
    m_choices->addAction(choice);
    connect(choice, &QAction::toggled, this, [=, this](bool isChosen) {
        if (isChosen)
            select(pane, title, helpAnchor);
    });
    if (!m_current)
        choice->setChecked(true);
}

void KXPreferenceWindowController::select(
    KXPreferencePane *pane, const QString &title, const QString &helpAnchor)
{
    auto *column = static_cast<QVBoxLayout *>(m_page->layout());
    if (m_current) {
        column->removeWidget(m_current);
        m_current->hide();
    }
    m_current = pane;
    column->insertWidget(0, pane);
    pane->show();
    m_helpAnchor = helpAnchor;
    m_help->setVisible(!helpAnchor.isEmpty());
    setWindowTitle(text("%1 Preferences", {title}));
    centralWidget()->updateGeometry();
}

// In the middle of the screen in use at first, then where the user has left it.
void KXPreferenceWindowController::setVisible(bool isVisible)
{
    if (isVisible && !testAttribute(Qt::WA_Moved)) {
        if (const QWidget *active = QApplication::activeWindow())
            setScreen(active->screen());
        ensurePolished();
        const QRect room = screen()->availableGeometry().marginsRemoved(desktopFrame);
        const QSize left = room.size() - sizeHint();
        setGeometry({room.topLeft() + QPoint(left.width() / 2, left.height() / 3), sizeHint()});
    }
    KXWindow::setVisible(isVisible);
}

// A larger page must not push it over the screen's edge.
void KXPreferenceWindowController::resizeEvent(QResizeEvent *event)
{
    KXWindow::resizeEvent(event);
    const QPoint beyond = frameGeometry().bottomRight() - screen()->availableGeometry().bottomRight();
    if (isVisible() && (beyond.x() > 0 || beyond.y() > 0))
        move(pos() - QPoint(std::max(beyond.x(), 0), std::max(beyond.y(), 0)));
}
