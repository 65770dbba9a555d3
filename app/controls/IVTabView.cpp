#include "IVTabView.h"

#include <QAbstractButton>
#include <QButtonGroup>
#include <QHBoxLayout>
#include <QPainter>
#include <QStackedWidget>

#include "KXViewController.h"
#include "focusRing.h"
#include "icon.h"
#include "theme.h"

namespace {

constexpr QSize tabSize{33, 23};

class Tab : public QAbstractButton {
public:
    Tab(const QIcon &icon, const QString &toolTip)
    {
        setIcon(icon);
        setIconSize({16, 16});
        setToolTip(toolTip);
        setAccessibleName(toolTip);
        setCheckable(true);
        setAttribute(Qt::WA_Hover);
        setFixedSize(tabSize);
        setFocusPolicy(Qt::TabFocus);
    }

private:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        const QColor line = separatorColor(palette());
        if (isChecked()) {
            painter.fillRect(0, 0, 1, height(), line);
            painter.fillRect(width() - 1, 0, 1, height(), line);
        }
        QRect place({}, iconSize());
        place.moveCenter(rect().center());
        const IconPalette colors(palette());
        painter.setOpacity(isChecked() || isDown() || underMouse() || hasFocus() ? 1 : 0.7);
        icon().paint(&painter, place);
        painter.setOpacity(1);
        if (hasFocus())
            drawFocusRing(painter, rect().adjusted(2, 1, -2, -2), palette());
    }
};

// Its lower line is open under the selected tab, which so joins the page below.
class TabBar : public QWidget {
public:
    explicit TabBar(const QButtonGroup &buttons)
        : m_buttons(buttons)
    {
        setFixedHeight(tabSize.height());
    }

private:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        const QColor line = separatorColor(palette());
        const QAbstractButton *selected = m_buttons.checkedButton();
        const QRect gap = selected ? selected->geometry() : QRect();
        painter.fillRect(
            rect(), palette().color(QPalette::Window).darker(appearanceIsDark(palette()) ? 118 : 106));
        painter.fillRect(gap, palette().window());
        painter.fillRect(0, height() - 1, gap.left(), 1, line);
        painter.fillRect(gap.right() + 1, height() - 1, width() - gap.right() - 1, 1, line);
    }

    const QButtonGroup &m_buttons;
};

} // namespace

IVTabView::IVTabView(QWidget *parent)
    : QWidget(parent)
    , m_pages(new QStackedWidget)
    , m_buttons(new QButtonGroup(this))
{
    m_bar = new TabBar(*m_buttons);
    auto *row = new QHBoxLayout(m_bar);
    row->setContentsMargins({});
    row->setSpacing(0);
    row->setAlignment(Qt::AlignHCenter);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_bar);
    column->addWidget(m_pages);

    connect(m_buttons, &QButtonGroup::buttonToggled, this, [this](QAbstractButton *button, bool isOn) {
        m_bar->update();
        if (!isOn)
            return;
        takeKeysFrom(m_pages); // the next page would take them for its first control
        m_pages->setCurrentIndex(int(m_buttons->buttons().indexOf(button)));
    });
    connect(m_pages, &QStackedWidget::currentChanged, this, [this](int index) {
        if (index >= 0 && index < m_identifiers.size())
            Q_EMIT tabSelected(m_identifiers[index]);
    });
}

void IVTabView::addTab(const QString &identifier, const QIcon &icon, const QString &toolTip, QWidget *view)
{
    auto *tab = new Tab(icon, toolTip);
    m_bar->layout()->addWidget(tab);
    m_buttons->addButton(tab);
    connect(tab, &Tab::clicked, this, [this, identifier] { Q_EMIT tabClicked(identifier); });
    m_identifiers.append(identifier);
    m_pages->addWidget(view);
    if (m_identifiers.size() == 1)
        tab->setChecked(true);
}

QWidget *IVTabView::removeTab(const QString &identifier)
{
    const auto index = m_identifiers.indexOf(identifier);
    if (index < 0)
        return nullptr;
    if (selectedTab() == identifier && m_identifiers.size() > 1)
        selectTab(m_identifiers[index ? 0 : 1]);
    delete m_buttons->buttons().at(index);
    m_identifiers.removeAt(index);
    QWidget *view = m_pages->widget(int(index));
    m_pages->removeWidget(view);
    view->setParent(nullptr);
    return view;
}

bool IVTabView::selectTab(const QString &identifier)
{
    const auto index = m_identifiers.indexOf(identifier);
    if (index >= 0)
        m_buttons->buttons().at(index)->setChecked(true);
    return index >= 0;
}

QString IVTabView::selectedTab() const
{
    return m_identifiers.value(m_pages->currentIndex());
}
