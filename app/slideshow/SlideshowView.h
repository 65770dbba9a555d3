#pragma once

#include "Slide.h"
#include "SurfaceView.h"

#include <chrono>

#include <QVariantAnimation>

// Covers a canvas with slides, and goes from one to the next by a transition. Pointer and keys still reach
// the canvas.
class SlideshowView : public SurfaceView {
    Q_OBJECT
public:
    enum class Transition { Fade, MoveIn, Push, Reveal, None }; // the numbers are those of the setting

    explicit SlideshowView(SurfaceView &canvas);

    QSize deviceSize() const;
    const QBrush &background() const { return m_background; }

    void showSlide(Slide slide, Transition transition, std::chrono::milliseconds duration);
    void replaceSlide(Slide slide); // a transition to it goes on
    void clear(); // to the theme's background

    // A moment of a transition, from 0 to 1, in device pixels. An empty slide paints nothing.
    static void paintTransition(
        QPainter &painter, const Slide &from, const Slide &to, Transition transition, double progress);

Q_SIGNALS:
    void resized();

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

    QBrush m_background;
    Slide m_last;
    Slide m_slide;
    Transition m_transition = Transition::None;
    QVariantAnimation m_progress;
};
