/*
 * Fades a round play or pause button in and out over the picture under the pointer. The view
 * reports the cell through setHovered, which turns the animation's direction; each step of the
 * animation repaints the button's frame, and the view then calls draw. The hovered cell and the
 * cell that shows the button are kept apart, so that a button can fade after the pointer has left.
 */
#include "PlayButton.h"

#include "icon.h"

#include <utility>

#include <QPainter>
#include <QWidget>

PlayButton::PlayButton(QWidget &view, std::function<QRect(int cell)> pictureFrame)
    : m_view(view)
    , m_pictureFrame(std::move(pictureFrame))
{
    m_opacity.setStartValue(0.0);
    m_opacity.setEndValue(1.0);
    connect(&m_opacity, &QVariantAnimation::valueChanged, this, [this] {
        if (m_cell >= 0)
            m_view.update(frame());
    });
}

void PlayButton::setHovered(int cell)
{
    // Pointer moves within one cell end here and don't disturb the animation.
    if (std::exchange(m_hovered, cell) == cell)
        return;
    // With -1 the exchange isn't reached, so m_cell keeps the picture whose button has to fade.
    if (cell >= 0 && std::exchange(m_cell, cell) != cell)
        m_opacity.stop(); // another picture's begins anew
    // A running animation turns round at its present opacity; a stopped one starts from the end
    // that fits the direction.
    m_opacity.setDirection(cell >= 0 ? QVariantAnimation::Forward : QVariantAnimation::Backward);
    m_opacity.start();
    m_view.update();
}

bool PlayButton::isAt(int cell, const QPoint &position) const
{
    // A fading button takes no clicks. Whenever m_hovered isn't -1 it equals m_cell, so frame() is
    // that of the cell asked for.
    return cell >= 0 && cell == m_hovered && frame().contains(position);
}

void PlayButton::forgetCells()
{
    // The animation may run on; its steps paint nothing while m_cell is -1.
    m_hovered = m_cell = -1;
}

QRect PlayButton::frame() const
{
    QRect frame(0, 0, 40, 40);
    frame.moveCenter(m_pictureFrame(m_cell).center());
    return frame;
}

void PlayButton::draw(QPainter &painter, bool isPlaying) const
{
    painter.save();
    painter.setOpacity(m_opacity.currentValue().toDouble());
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0, 0, 0, 140));
    painter.drawEllipse(frame());
    icon(isPlaying ? QStringLiteral("pause") : QStringLiteral("play"), Qt::white)
        .paint(&painter, frame().adjusted(9, 9, -9, -9));
    painter.restore();
}
