#include "CanvasBackground.h"

#include "FontsAndColorsPrefs.h"
#include "themeBackground.h"

#include <QPainter>
#include <QWidget>

CanvasBackground::CanvasBackground(QWidget &view)
    : m_view(view)
{
    auto &theme = FontsAndColorsPrefs::sharedPrefs();
    const std::initializer_list<const SettingBase *> settings{
        &theme.previewBgColor, &theme.previewBgPattern, &theme.fullscreenBgColor, &theme.fullscreenBgPattern};
    for (const SettingBase *setting : settings)
        connect(setting, &SettingBase::changed, this, &CanvasBackground::readTheme);
    readTheme();
}

void CanvasBackground::setFullscreen(bool fullscreen)
{
    m_isFullscreen = fullscreen;
    readTheme();
}

void CanvasBackground::readTheme()
{
    const auto &theme = FontsAndColorsPrefs::sharedPrefs();
    const QColor color = m_isFullscreen ? theme.fullscreenBgColor() : theme.previewBgColor();
    m_brush = themeBackground(color, m_isFullscreen ? theme.fullscreenBgPattern() : theme.previewBgPattern());
    QColor average = m_brush.color();
    if (const QImage tile = m_brush.textureImage(); !tile.isNull())
        average = tile.scaled(1, 1, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).pixelColor(0, 0);
    m_isDark = average.lightness() < 128;
    m_view.update();
}

// A pattern starts at the window's corner, so that it runs on through views side by side.
void CanvasBackground::paint(QPainter &painter, const QRect &rect) const
{
    painter.setBrushOrigin(m_view.mapFrom(m_view.window(), QPoint()));
    painter.fillRect(rect, m_brush);
}
