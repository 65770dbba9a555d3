#include "KXViewContainer.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QVBoxLayout>

#include "KXAnchoredButtonBar.h"
#include "text.h"
#include "theme.h"

namespace {

constexpr int barHeight = 30;
constexpr int longestButton = 160;

// Never scrolls sideways, and leaves those arrows to the window, which steps through the pictures.
class PanelScrollArea : public QScrollArea {
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() == Qt::Key_Left || event->key() == Qt::Key_Right)
            event->ignore();
        else
            QScrollArea::keyPressEvent(event);
    }
};

} // namespace

KXViewContainer::KXViewContainer(QWidget *parent)
    : QWidget(parent)
    , m_scrollView(new PanelScrollArea)
    , m_buttonBar(new KXAnchoredButtonBar)
{
    setMinimumSize(50, 50);
    m_scrollView->setFrameShape(QFrame::NoFrame);
    m_scrollView->setWidgetResizable(true);
    m_scrollView->setAccessibleName(text("Inspector"));
    m_scrollView->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_buttonBar->setFixedHeight(barHeight);
    m_buttonBar->setSpacing(5);
    m_buttonBar->hide();

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_scrollView);
    column->addWidget(m_buttonBar);

    // The view itself follows only steps that begin in it. A click meets what is in sight.
    connect(qApp, &QApplication::focusChanged, m_scrollView, [this](const QWidget *, QWidget *now) {
        if (now && m_scrollView->isAncestorOf(now) && window()->testAttribute(Qt::WA_KeyboardFocusChange))
            m_scrollView->ensureWidgetVisible(now);
    });
}

void KXViewContainer::setDocumentView(QWidget *view)
{
    m_scrollView->setWidget(view);
}

void KXViewContainer::scrollBy(int distance)
{
    QScrollBar &bar = *m_scrollView->verticalScrollBar();
    bar.setValue(bar.value() + distance);
}

QPushButton *KXViewContainer::addAnchoredButton(const QString &title)
{
    auto *button = new QPushButton(title);
    button->setFont(smallFont()); // two stand side by side, also in larger texts
    button->setMaximumWidth(longestButton);
    button->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    m_buttonBar->addView(button, KXAnchoredButtonBar::Center);
    m_buttonBar->show();
    return button;
}
