#include "KXPreferenceWindowController.h"

#include <QActionGroup>
#include <QToolBar>
#include <QToolButton>
#include <QVBoxLayout>

#include "KXPreferencePane.h"
#include "icon.h"
#include "text.h"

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
    setCentralWidget(m_page);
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
}
