#pragma once

#include "HistogramEditor.h"

#include <optional>

// The levels of one channel: handles below the histogram for the input, above it for the output. With the
// focus, Up and Down choose a handle, Left and Right move it.
class IVLevelsView : public HistogramEditor {
    Q_OBJECT

public:
    using Levels = IVImageStandardFilters::Levels;

    IVLevelsView();

    const Levels &levels() const { return m_levels; }
    void setLevels(const Levels &levels);
    // Lets go of the handle that is dragged.
    void reset() { m_grabOffset.reset(); }

private:
    double valueOf(int handle) const;
    std::optional<int> handleNear(QPointF point) const;
    void moveHandle(double level);

    void paintHandles(QPainter &painter) const override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *) override { reset(); }
    void keyPressEvent(QKeyEvent *event) override;

    Levels m_levels;
    int m_handle = 0; // the one that is moved
    std::optional<double> m_grabOffset; // while dragging: from the handle's value to the pointer
};
