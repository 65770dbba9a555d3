#include "FullscreenAccessoryController.h"

#include "textCommands.h"

#include <chrono>
#include <utility>

#include <QApplication>

namespace {

constexpr int slidingDuration = 500; // milliseconds
constexpr std::chrono::milliseconds farewell{500};

} // namespace

FullscreenAccessoryController::FullscreenAccessoryController(Qt::Edge edge, QWidget *window)
    : TorvaPanel(window)
    , m_edge(edge)
{
    setAttribute(Qt::WA_NoMousePropagation);
    window->installEventFilter(this);
    m_sliding.setDuration(slidingDuration);
    m_sliding.setEasingCurve(QEasingCurve::OutCubic);
    connect(&m_sliding, &QVariantAnimation::valueChanged, this, [this](const QVariant &shown) {
        if (m_sliding.state() != QAbstractAnimation::Running)
            return;
        m_shown = shown.toDouble();
        place();
    });
    connect(&m_sliding, &QVariantAnimation::finished, this, [this] { setVisible(m_isMovedIn); });
    m_farewell.setInterval(farewell);
    connect(&m_farewell, &QTimer::timeout, this, &FullscreenAccessoryController::moveOut);
}

bool FullscreenAccessoryController::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == parent() && event->type() == QEvent::Resize)
        place();
    return false;
}

void FullscreenAccessoryController::followPointer(QPoint point, bool isCalled)
{
    const int leeway = m_edge == Qt::BottomEdge ? 5 : 10;
    if (isCalled || geometry().adjusted(-leeway, -leeway, leeway, leeway).contains(point))
        m_farewell.stop();
    else if (m_isMovedIn && !m_farewell.isActive())
        m_farewell.start();
    if (isCalled)
        slide(true);
}

// Not from under a menu, a drag or a text that is being typed; the timer asks again.
void FullscreenAccessoryController::moveOut()
{
    if (hasCursor(*this) || QApplication::activePopupWidget() || QApplication::mouseButtons())
        return;
    m_farewell.stop();
    slide(false);
}

// From where it is, so that it turns smoothly.
void FullscreenAccessoryController::slide(bool in)
{
    if (std::exchange(m_isMovedIn, in) == in)
        return;
    m_sliding.stop();
    m_sliding.setStartValue(m_shown);
    m_sliding.setEndValue(in ? 1.0 : 0.0);
    m_sliding.start();
    place();
    show();
    raise();
}

void FullscreenAccessoryController::place()
{
    const QSize room = parentWidget()->size();
    const QSize size = sizeIn(room);
    QPoint corner((room.width() - size.width()) / 2, (room.height() - size.height()) / 2);
    if (m_edge == Qt::RightEdge)
        corner.setX(room.width() - qRound(m_shown * size.width()));
    else if (m_edge == Qt::BottomEdge)
        corner.setY(room.height() - qRound(m_shown * size.height()));
    else
        corner.setY(qRound(m_shown * size.height()) - size.height());
    setGeometry({corner, size});
}
