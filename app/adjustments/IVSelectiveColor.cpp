#include "IVSelectiveColor.h"

#include "IVImageStandardFilters.h"
#include "NumberField.h"
#include "isInOrder.h"
#include "text.h"
#include "theme.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

namespace {

using ColorFamily = IVImageStandardFilters::ColorFamily;

constexpr int swatchCount = IVImageStandardFilters::ColorFamilyCount;

struct Swatch {
    ColorFamily family;
    int hue;
};

constexpr Swatch swatches[swatchCount] = {{ColorFamily::Red, 0}, {ColorFamily::Orange, 30},
    {ColorFamily::Yellow, 60}, {ColorFamily::Green, 120}, {ColorFamily::Cyan, 170}, {ColorFamily::Blue, 240},
    {ColorFamily::Purple, 270}, {ColorFamily::Magenta, 300}};
static_assert(isInOrder(swatches, &Swatch::family));

constexpr int swatchSize = 17;
constexpr int swatchPitch = 26;

} // namespace

IVSelectiveColor::IVSelectiveColor()
{
    setMinimumSize(swatchCount * swatchPitch, 28);
    setFocusPolicy(Qt::TabFocus);
    setAccessibleName(text("Selective Color"));
}

QColor IVSelectiveColor::colorFor(int index) const
{
    return QColor::fromHsv(
        swatches[(index + swatchCount) % swatchCount].hue, 255, appearanceIsDark(palette()) ? 230 : 255);
}

QRect IVSelectiveColor::frameOfButtonAtIndex(int index) const
{
    const int left = (width() - (swatchCount - 1) * swatchPitch - swatchSize) / 2;
    return {left + index * swatchPitch, 5, swatchSize, swatchSize};
}

void IVSelectiveColor::select(int index)
{
    NumberField::storeTypedNumber(); // it is meant for the colour before
    m_selectedButton = (index + swatchCount) % swatchCount;
    update();
    Q_EMIT didSelectColor();
}

void IVSelectiveColor::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isEnabled() ? 1 : 0.4);
    painter.setPen(Qt::NoPen);
    for (int i = 0; i < swatchCount; ++i) {
        painter.setBrush(colorFor(i));
        painter.drawRoundedRect(frameOfButtonAtIndex(i), 3, 3);
    }
    if (!isEnabled())
        return;
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(hasFocus() ? palette().highlight() : palette().windowText(), 2));
    painter.drawRoundedRect(frameOfButtonAtIndex(m_selectedButton).adjusted(-2, -2, 2, 2), 5, 5);
}

void IVSelectiveColor::mousePressEvent(QMouseEvent *event)
{
    for (int i = 0; i < swatchCount; ++i) {
        if (frameOfButtonAtIndex(i).adjusted(-4, -4, 4, 4).contains(event->position().toPoint()))
            select(i);
    }
}

void IVSelectiveColor::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Left || event->key() == Qt::Key_Right)
        select(m_selectedButton + (event->key() == Qt::Key_Left ? -1 : 1));
    else
        event->ignore();
}
