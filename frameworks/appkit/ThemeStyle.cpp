#include "ThemeStyle.h"

#include <QHash>
#include <QPainter>
#include <QStyleOption>

#include "icon.h"
#include "theme.h"

namespace {

// A tool button is plain until the pointer is on it.
void drawToolButton(const QStyleOption &option, QPainter &painter)
{
    const bool isPressed = option.state & (QStyle::State_Sunken | QStyle::State_On);
    const bool isHovered = option.state.testFlags(QStyle::State_MouseOver | QStyle::State_Enabled);
    if (!isPressed && !isHovered)
        return;
    QColor shade = option.palette.color(QPalette::WindowText);
    shade.setAlphaF(isPressed ? 0.18F : 0.08F);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(shade);
    painter.drawRoundedRect(option.rect, look::radius, look::radius);
    painter.restore();
}

void drawToolbar(const QStyleOption &option, QPainter &painter)
{
    painter.fillRect(option.rect, option.palette.window());
    painter.fillRect(
        option.rect.x(), option.rect.bottom(), option.rect.width(), 1, separatorColor(option.palette));
}

// On a dark window, a box as dark as a text field is hard to see.
QStyleOptionButton withButtonBase(QStyleOptionButton option)
{
    option.palette.setBrush(QPalette::Base, option.palette.button());
    return option;
}

} // namespace

ThemeStyle::ThemeStyle()
    : QProxyStyle(QStringLiteral("Fusion"))
{
}

int ThemeStyle::pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const
{
    static const QHash<PixelMetric, int> metrics = {
        {PM_LayoutLeftMargin, look::margin},
        {PM_LayoutTopMargin, look::margin},
        {PM_LayoutRightMargin, look::margin},
        {PM_LayoutBottomMargin, look::margin},
        {PM_LayoutHorizontalSpacing, look::spacing},
        {PM_LayoutVerticalSpacing, look::spacing},
        {PM_SplitterWidth, 1},
        {PM_ToolBarIconSize, 24},
        {PM_ToolBarFrameWidth, 0},
        {PM_ToolBarItemMargin, 4},
        {PM_ToolBarItemSpacing, look::spacing},
    };
    const auto found = metrics.find(metric);
    return found == metrics.end() ? QProxyStyle::pixelMetric(metric, option, widget) : *found;
}

int ThemeStyle::styleHint(
    StyleHint hint, const QStyleOption *option, const QWidget *widget, QStyleHintReturn *details) const
{
    return hint == SH_EtchDisabledText ? 0 : QProxyStyle::styleHint(hint, option, widget, details);
}

QSize ThemeStyle::sizeFromContents(
    ContentsType type, const QStyleOption *option, const QSize &contents, const QWidget *widget) const
{
    const QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
    return type == CT_ItemViewItem ? size.expandedTo({0, look::rowHeight}) : size;
}

void ThemeStyle::drawPrimitive(
    PrimitiveElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const
{
    if (element == PE_PanelButtonTool)
        return drawToolButton(*option, *painter);
    const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option);
    if (button && (element == PE_IndicatorCheckBox || element == PE_IndicatorRadioButton)) {
        const QStyleOptionButton box = withButtonBase(*button);
        return QProxyStyle::drawPrimitive(element, &box, painter, widget);
    }
    QProxyStyle::drawPrimitive(element, option, painter, widget);
}

void ThemeStyle::drawControl(
    ControlElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const
{
    if (element == CE_ToolBar)
        return drawToolbar(*option, *painter);
    if (element == CE_Splitter)
        return painter->fillRect(option->rect, separatorColor(option->palette));

    QPalette palette = option->palette;
    if (element == CE_MenuItem && option->state.testFlag(State_Selected))
        palette.setBrush(QPalette::WindowText, palette.highlightedText());
    const IconPalette icons(palette);
    QProxyStyle::drawControl(element, option, painter, widget);
}

void ThemeStyle::drawComplexControl(
    ComplexControl control, const QStyleOptionComplex *option, QPainter *painter, const QWidget *widget) const
{
    const IconPalette icons(option->palette);
    QProxyStyle::drawComplexControl(control, option, painter, widget);
}
