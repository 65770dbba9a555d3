#include "TorvaTitledPanel.h"

#include <QGraphicsOpacityEffect>
#include <QMouseEvent>
#include <QPainter>
#include <QPropertyAnimation>
#include <QSequentialAnimationGroup>
#include <QToolButton>

#include "icon.h"
#include "text.h"

namespace {

class PanelTitleBar : public QWidget {
public:
    explicit PanelTitleBar(QWidget *panel)
        : QWidget(panel)
    {
        connect(panel, &QWidget::windowTitleChanged, this, [this] { update(); });
    }

private:
    void paintEvent(QPaintEvent *) override
    {
        constexpr int radius = 6;
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor::fromRgbF(0.25F, 0.25F, 0.25F, 0.75F));
        // The lower corners lie outside.
        painter.drawRoundedRect(rect().adjusted(0, 0, 0, radius), radius, radius);

        const QRect room = rect().adjusted(height(), 0, -height(), 0);
        painter.setPen(Qt::white);
        painter.drawText(room, Qt::AlignCenter,
            fontMetrics().elidedText(parentWidget()->windowTitle(), Qt::ElideRight, room.width()));
    }
};

// It leaves the panel hidden, but opaque for the next time.
QAbstractAnimation *makeFadeOut(QWidget *panel)
{
    auto *effect = new QGraphicsOpacityEffect(panel);
    effect->setOpacity(1);
    panel->setGraphicsEffect(effect);

    auto *fade = new QPropertyAnimation(effect, "opacity");
    fade->setStartValue(1.0);
    fade->setEndValue(0.0);
    fade->setDuration(1000);

    auto *whole = new QSequentialAnimationGroup(panel);
    whole->addPause(3000);
    whole->addAnimation(fade);
    QObject::connect(whole, &QAbstractAnimation::finished, panel, &QWidget::hide);
    QObject::connect(whole, &QAbstractAnimation::stateChanged, effect, [effect] { effect->setOpacity(1); });
    return whole;
}

} // namespace

TorvaTitledPanel::TorvaTitledPanel(QWidget *window)
    : TorvaPanel(window)
    , m_bar(new PanelTitleBar(this))
    , m_close(new QToolButton(m_bar))
{
    // Or a grip would resize the window around it.
    setWindowFlags(Qt::SubWindow);
    setContentsMargins(0, barHeight, 0, 0);

    m_close->setIcon(icon("close"));
    m_close->setToolTip(text("Close"));
    m_close->setAutoRaise(true);
    m_close->setFocusPolicy(Qt::NoFocus);
    m_close->setIconSize({12, 12});
    m_close->setGeometry(0, 0, barHeight, barHeight);
    m_close->hide();
    connect(m_close, &QToolButton::clicked, this, &QWidget::hide);
}

void TorvaTitledPanel::setClosable(bool isClosable)
{
    m_close->setVisible(isClosable);
}

void TorvaTitledPanel::resetFadeOutTimer()
{
    if (!m_fadeOut)
        m_fadeOut = makeFadeOut(this);
    m_fadeOut->stop();
    m_fadeOut->start();
    show();
}

void TorvaTitledPanel::resizeEvent(QResizeEvent *)
{
    m_bar->resize(width(), barHeight);
}

void TorvaTitledPanel::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        m_heldAt = event->position().toPoint();
}

void TorvaTitledPanel::mouseMoveEvent(QMouseEvent *event)
{
    if (m_heldAt)
        move(pos() + event->position().toPoint() - *m_heldAt);
}

void TorvaTitledPanel::mouseReleaseEvent(QMouseEvent *)
{
    m_heldAt.reset();
}
