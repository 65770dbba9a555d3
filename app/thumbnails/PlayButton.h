#pragma once

#include <functional>

#include <QRect>
#include <QVariantAnimation>

class QPainter;
class QWidget;

// The button in the middle of an animated picture. It comes with the pointer and fades when that leaves.
class PlayButton : public QObject {
    Q_OBJECT
public:
    // A view tells where the picture of a cell stands in it.
    PlayButton(QWidget &view, std::function<QRect(int cell)> pictureFrame);

    void setHovered(int cell); // -1 for none
    bool isAt(int cell, const QPoint &position) const;
    void forgetCells(); // they have other numbers now

    int cell() const { return m_cell; } // the one that shows it, or -1
    void draw(QPainter &painter, bool isPlaying) const;

private:
    QRect frame() const;

    QWidget &m_view;
    const std::function<QRect(int cell)> m_pictureFrame;
    int m_hovered = -1;
    int m_cell = -1; // the same, or the last one while its button fades
    QVariantAnimation m_opacity;
};
