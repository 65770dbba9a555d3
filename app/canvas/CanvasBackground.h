#pragma once

#include <QBrush>
#include <QObject>

class QPainter;

// What lies around pictures: a colour or a pattern of the theme. It has its view painted again when that
// changes.
class CanvasBackground : public QObject {
public:
    explicit CanvasBackground(QWidget &view);

    void setFullscreen(bool fullscreen);
    bool isDark() const { return m_isDark; }
    void paint(QPainter &painter, const QRect &rect) const;

private:
    void readTheme();

    QWidget &m_view;
    bool m_isFullscreen = false;
    QBrush m_brush;
    bool m_isDark = true;
};
