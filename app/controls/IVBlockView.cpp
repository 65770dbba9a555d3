#include "IVBlockView.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QToolButton>
#include <QVariantAnimation>

#include "GeneralPrefs.h"
#include "icon.h"
#include "text.h"
#include "theme.h"

namespace {

constexpr int titleHeight = 22;
constexpr int foldTime = 160; // milliseconds

QToolButton *smallButton()
{
    auto *button = new QToolButton;
    button->setAutoRaise(true);
    button->setFixedSize(18, 18);
    button->setIconSize({13, 13});
    button->setFocusPolicy(Qt::TabFocus);
    return button;
}

} // namespace

IVBlockView::IVBlockView(QWidget *content, QWidget *parent)
    : KXView(Qt::BottomEdge, parent)
    , m_titleBar(new QWidget)
    , m_titleRow(new QHBoxLayout(m_titleBar))
    , m_triangle(smallButton())
    , m_titleField(new QLabel)
    , m_body(new QWidget)
    , m_fold(new QVariantAnimation(this))
{
    m_titleBar->setFixedHeight(titleHeight);
    m_titleBar->installEventFilter(this);
    m_titleRow->setContentsMargins(5, 0, 10, 0);
    m_titleRow->setSpacing(2);
    m_titleRow->addWidget(m_triangle);
    m_titleRow->addWidget(m_titleField, 1);
    m_titleField->setMinimumWidth(0);
    QFont bold = smallFont();
    bold.setBold(true);
    m_titleField->setFont(bold);
    m_triangle->setIconSize({12, 12});
    m_triangle->setIcon(icon("down"));
    connect(m_triangle, &QToolButton::clicked, this, &IVBlockView::toggle);

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 1);
    column->setSpacing(0);
    column->addWidget(m_titleBar);
    column->addWidget(m_body);
    (new QVBoxLayout(m_body))->setContentsMargins({});
    if (content)
        setContent(content);

    m_fold->setDuration(foldTime);
    m_fold->setEasingCurve(QEasingCurve::InOutQuad);
    connect(m_fold, &QVariantAnimation::valueChanged, this,
        [this](const QVariant &height) { foldStep(height.toInt()); });
    connect(m_fold, &QVariantAnimation::finished, this, &IVBlockView::foldEnded);
}

void IVBlockView::setContent(QWidget *content)
{
    m_body->layout()->addWidget(content);
}

void IVBlockView::setTitle(const QString &title, const QString &prefix)
{
    m_title = title;
    m_titleField->setText(text(title));
    m_triangle->setAccessibleName(text(title));
    m_key = prefix.isEmpty() ? QString() : prefix + '.' + title;
    if (!m_key.isEmpty())
        fold(GeneralPrefs::sharedPrefs().isSidebarBlockCollapsed(m_key));
}

void IVBlockView::setCanCollapse(bool canCollapse)
{
    m_canCollapse = canCollapse;
    m_triangle->setVisible(canCollapse);
    if (!canCollapse)
        fold(false);
}

void IVBlockView::setCollapsed(bool isCollapsed)
{
    fold(isCollapsed);
    if (!m_key.isEmpty())
        GeneralPrefs::sharedPrefs().setSidebarBlockCollapsed(m_key, m_isCollapsed);
}

void IVBlockView::fold(bool isCollapsed)
{
    m_isCollapsed = isCollapsed && m_canCollapse;
    m_fold->stop();
    foldEnded();
}

QCheckBox *IVBlockView::enableButton()
{
    if (!m_enableButton) {
        m_enableButton = new QCheckBox;
        m_titleRow->insertWidget(m_titleRow->indexOf(m_titleField), m_enableButton);
        m_titleField->setIndent(3);
    }
    return m_enableButton;
}

QToolButton *IVBlockView::revertButton()
{
    if (!m_revertButton)
        m_revertButton = addButton("tb_revert", text("Revert"), m_titleRow->count());
    return m_revertButton;
}

QToolButton *IVBlockView::autoButton()
{
    if (!m_autoButton)
        m_autoButton = addButton("tb_auto", text("Auto"), m_titleRow->indexOf(m_titleField) + 1);
    return m_autoButton;
}

QToolButton *IVBlockView::addButton(const QString &iconName, const QString &toolTip, int place)
{
    QToolButton *button = smallButton();
    button->setIcon(icon(iconName));
    button->setToolTip(toolTip);
    m_titleRow->insertWidget(place, button);
    return button;
}

// The title bar is a large button for the small triangle in it.
bool IVBlockView::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == m_titleBar && event->type() == QEvent::MouseButtonPress)
        return true;
    if (watched == m_titleBar && event->type() == QEvent::MouseButtonRelease) {
        const auto *release = static_cast<QMouseEvent *>(event);
        if (release->button() == Qt::LeftButton && m_titleBar->rect().contains(release->position().toPoint()))
            toggle();
        return true;
    }
    return KXView::eventFilter(watched, event);
}

void IVBlockView::toggle()
{
    if (!m_canCollapse)
        return;
    const int start = m_body->isHidden() ? 0 : m_body->height();
    setCollapsed(!m_isCollapsed);
    if (!isVisible())
        return;
    const int open =
        m_body->hasHeightForWidth() ? m_body->heightForWidth(width()) : m_body->sizeHint().height();
    m_fold->setStartValue(start);
    m_fold->setEndValue(m_isCollapsed ? 0 : open);
    m_body->setFixedHeight(std::max(start, open));
    m_body->show();
    m_fold->start();
}

// The content keeps its full height, and the block shows less of it.
void IVBlockView::foldStep(int height)
{
    setFixedHeight(titleHeight + height + 1);
}

void IVBlockView::foldEnded()
{
    for (QWidget *widget : {m_body, static_cast<QWidget *>(this)}) {
        widget->setMinimumHeight(0);
        widget->setMaximumHeight(QWIDGETSIZE_MAX);
    }
    m_body->setVisible(!m_isCollapsed);
    m_triangle->setIcon(icon(m_isCollapsed ? "right" : "down"));
}
