#include "SlideshowView.h"

#include "FontsAndColorsPrefs.h"
#include "MoviePlayback.h"
#include "themeBackground.h"

#include <utility>

#include <QEvent>
#include <QPainter>

namespace {

void paintSlide(QPainter &painter, const Slide &slide, int x)
{
    painter.drawImage(x, 0, slide.screen);
    if (slide.movie)
        slide.movie->paint(painter, slide.geometry, slide.frame.topLeft() + QPoint(x, 0));
    painter.drawImage(slide.titleFrame.topLeft() + QPoint(x, 0), slide.title);
}

} // namespace

SlideshowView::SlideshowView(SurfaceView &canvas)
    : SurfaceView(canvas.surface(), &canvas)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setFocusPolicy(Qt::NoFocus);
    resize(canvas.size());
    canvas.installEventFilter(this);
    m_progress.setStartValue(0.0);
    m_progress.setEndValue(1.0);
    connect(&m_progress, &QVariantAnimation::valueChanged, viewport(), qOverload<>(&QWidget::update));
    connect(&m_progress, &QVariantAnimation::finished, this, [this] { m_last = {}; });
    hide();
}

bool SlideshowView::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == parent() && event->type() == QEvent::Resize) {
        resize(parentWidget()->size());
        Q_EMIT resized();
    }
    return SurfaceView::eventFilter(watched, event);
}

QSize SlideshowView::deviceSize() const
{
    return (QSizeF(size()) * devicePixelRatioF()).toSize();
}

void SlideshowView::showSlide(Slide slide, Transition transition, std::chrono::milliseconds duration)
{
    m_progress.stop();
    m_last = std::exchange(m_slide, std::move(slide));
    m_transition = transition;
    if (transition == Transition::None) {
        m_last = {};
    } else {
        m_progress.setDuration(int(duration.count()));
        m_progress.start();
    }
    viewport()->update();
}

void SlideshowView::replaceSlide(Slide slide)
{
    m_slide = std::move(slide);
    viewport()->update();
}

void SlideshowView::clear()
{
    const auto &theme = FontsAndColorsPrefs::sharedPrefs();
    m_background = themeBackground(theme.slideshowBgColor(), theme.slideshowBgPattern());
    showSlide({}, Transition::None, {});
}

void SlideshowView::paintEvent(QPaintEvent *)
{
    QPainter painter(viewport());
    painter.scale(1 / devicePixelRatioF(), 1 / devicePixelRatioF());
    const bool isChanging = m_progress.state() == QAbstractAnimation::Running;
    const QSize size = deviceSize();
    if (m_slide.screen.size() != size || (isChanging && m_last.screen.size() != size))
        painter.fillRect(QRect(QPoint(), size + QSize(1, 1)), m_background);
    if (isChanging)
        paintTransition(painter, m_last, m_slide, m_transition, m_progress.currentValue().toDouble());
    else
        paintSlide(painter, m_slide, 0);
}

void SlideshowView::paintTransition(
    QPainter &painter, const Slide &from, const Slide &to, Transition transition, double progress)
{
    // Everything moves from the left to the right.
    const int width = to.screen.width();
    const int moved = qRound(width * QEasingCurve(QEasingCurve::InOutSine).valueForProgress(progress));
    switch (transition) {
    case Transition::Fade:
        paintSlide(painter, from, 0);
        painter.setOpacity(progress);
        paintSlide(painter, to, 0);
        painter.setOpacity(1);
        break;
    case Transition::MoveIn:
    case Transition::Push:
        paintSlide(painter, from, transition == Transition::Push ? moved : 0);
        paintSlide(painter, to, moved - width);
        break;
    case Transition::Reveal:
        painter.save();
        painter.setClipRect(0, 0, moved, to.screen.height());
        paintSlide(painter, to, 0);
        painter.restore();
        paintSlide(painter, from, moved);
        break;
    case Transition::None:
    default: // a number that another version has stored
        paintSlide(painter, to, 0);
    }
}
