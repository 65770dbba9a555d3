#include "ZoomController.h"

#include "CommandTarget.h"

#include <algorithm>
#include <array>
#include <utility>

#include <QCursor>
#include <QWidget>

namespace {

constexpr std::array zoomSteps{0.03125, 0.04347, 0.0625, 0.09, 0.125, 0.1666, 0.25, 0.35, 0.5, 0.666, 1.0,
    1.5, 2.0, 3.0, 4.0, 6.0, 8.0, 11.0, 16.0, 23.0, 32.0};

} // namespace

double ZoomController::stepFrom(double scale, int steps)
{
    constexpr double same = 1e-5;
    const auto above = std::ranges::upper_bound(zoomSteps, scale + same) - zoomSteps.begin();
    const auto below = std::ranges::lower_bound(zoomSteps, scale - same) - zoomSteps.begin() - 1;
    const auto index = steps > 0 ? above + steps - 1 : below + steps + 1;
    const double step = zoomSteps[size_t(std::clamp<ptrdiff_t>(index, 0, zoomSteps.size() - 1))];
    // A picture that fits may be smaller than the first step, or larger than the last.
    return steps > 0 ? std::max(step, scale) : std::min(step, scale);
}

void ZoomController::setMode(Mode mode)
{
    m_suspended.reset();
    m_mode = mode;
    m_scaleFactor = 1;
    Q_EMIT changed({});
}

void ZoomController::setScaleFactor(double scale, Anchor anchor)
{
    if (m_mode == Mode::Scale && m_scaleFactor == scale)
        return;
    m_suspended.reset();
    m_mode = Mode::Scale;
    m_scaleFactor = scale;
    setCurrentScaleFactor(scale); // the leading canvas may have no picture
    Q_EMIT changed(anchor);
}

void ZoomController::zoomBy(int steps, Anchor anchor)
{
    if (steps != 0)
        setScaleFactor(stepFrom(m_currentScaleFactor, steps), anchor);
}

void ZoomController::fitForNow()
{
    if (m_mode == Mode::Fit)
        return;
    const Choice before = choice();
    setMode(Mode::Fit);
    m_suspended = before;
}

void ZoomController::returnToChoice()
{
    const auto before = std::exchange(m_suspended, {});
    if (!before)
        return;
    m_mode = before->mode;
    m_scaleFactor = before->scaleFactor;
    Q_EMIT changed({});
}

void ZoomController::addImageView(const QWidget *canvas)
{
    m_canvases.append(canvas);
    connect(canvas, &QObject::destroyed, this, [this, canvas] { m_canvases.removeOne(canvas); });
}

void ZoomController::setImageView(const QWidget *canvas)
{
    m_canvases.move(m_canvases.indexOf(canvas), 0);
}

ZoomController::Anchor ZoomController::pointerLocation() const
{
    const auto pointed = std::ranges::find_if(m_canvases, &QWidget::underMouse);
    if (pointed == m_canvases.end())
        return std::nullopt;
    return (*pointed)->mapFromGlobal(QCursor::pos((*pointed)->screen()));
}

void ZoomController::setCurrentScaleFactor(double scale)
{
    if (std::exchange(m_currentScaleFactor, scale) != scale)
        Q_EMIT currentScaleFactorChanged();
}

double ZoomController::zoomValue() const
{
    const double scale = m_currentScaleFactor;
    return std::clamp((scale < 1 ? 32 - 1 / scale : scale + 30) / 62 * 100, 0.0, 100.0);
}

void ZoomController::setZoomValue(double value)
{
    const double place = std::clamp(value, 0.0, 100.0) * 0.62;
    setScaleFactor(place < 31 ? 1 / (32 - place) : place - 30);
}

void ZoomController::addCommands(CommandTarget &target)
{
    target.addCommand("zoomIn", [this] { zoomBy(1); });
    target.addCommand("zoomOut", [this] { zoomBy(-1); });
    // A second time, it goes back.
    target
        .addCommand("actualSize",
            [this] {
                if (isActualSize())
                    setMode(Mode::Fit);
                else
                    setScaleFactor(1, pointerLocation());
            })
        .checked = [this] { return isActualSize(); };
    const auto addMode = [&](const QString &name, Mode mode) {
        target.addCommand(name, [=, this] { setMode(mode); }).checked = [=, this] { return m_mode == mode; };
    };
    addMode("zoomToFit", Mode::Fit);
    addMode("zoomToFitScreen", Mode::FitScreen);
    addMode("zoomToFillScreen", Mode::FillScreen);
}
