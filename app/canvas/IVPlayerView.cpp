#include "IVPlayerView.h"

#include "GeneralPrefs.h"
#include "IVPlayerScrubberView.h"
#include "MoviePlayback.h"
#include "icon.h"
#include "text.h"
#include "theme.h"

#include <algorithm>
#include <chrono>
#include <limits>
#include <utility>

#include <QAbstractScrollArea>
#include <QApplication>
#include <QGraphicsOpacityEffect>
#include <QHBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QSlider>
#include <QToolButton>
#include <QWidgetAction>

namespace {

constexpr std::chrono::seconds skippedTime{15};
constexpr std::chrono::seconds controlsRest{2};

// Points.
constexpr int playerHeight = 50;
constexpr int widthForAllButtons = 420;
constexpr int widthForNotes = 560;
constexpr int roomForScreenPanel = 72; // which slides in at the bottom of a full screen

QString clockText(MoviePlayback::Time time)
{
    const qint64 seconds = time.count() / 1000;
    return QString("%1:%2").arg(seconds / 60, 2, 10, QChar('0')).arg(seconds % 60, 2, 10, QChar('0'));
}

int sliderValue(MoviePlayback::Time time)
{
    return int(std::min<qint64>(time.count(), std::numeric_limits<int>::max()));
}

} // namespace

IVPlayerView::IVPlayerView(QAbstractScrollArea &canvas)
    : TorvaPanel(&canvas)
    , m_canvas(canvas)
    , m_controls(new QWidget)
    , m_failure(new QLabel)
    , m_elapsed(new QLabel)
    , m_duration(new QLabel)
    , m_noSound(new QLabel(text("No sound output")))
    , m_scrubber(new IVPlayerScrubberView)
{
    setAttribute(Qt::WA_NoMousePropagation);
    m_failure->setAlignment(Qt::AlignCenter);
    m_failure->setWordWrap(true);
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(look::margin, 0, look::margin, 0);
    row->addWidget(m_controls);
    row->addWidget(m_failure);
    makeControls();

    setGraphicsEffect(new QGraphicsOpacityEffect(this));
    m_fading.setTargetObject(graphicsEffect());
    m_fading.setPropertyName("opacity");
    connect(&m_fading, &QPropertyAnimation::finished, this, [this] {
        if (m_fading.endValue() == 0.0)
            hide();
    });
    m_rest.setInterval(controlsRest);
    connect(&m_rest, &QTimer::timeout, this, &IVPlayerView::hideOverlay);
    canvas.viewport()->installEventFilter(this);
    hide();
}

void IVPlayerView::makeControls()
{
    auto *row = new QHBoxLayout(m_controls);
    row->setContentsMargins({});
    row->setSpacing(look::spacing);
    addButton(
        "skip_back", text("Back 15 Seconds"), [this] { m_movie->seek(m_movie->position() - skippedTime); });
    m_playButton = addButton("play", text("Play or Pause"), [this] { m_movie->togglePlayPause(); });
    addButton("skip_forward", text("Forward 15 Seconds"),
        [this] { m_movie->seek(m_movie->position() + skippedTime); });
    row->addWidget(m_elapsed);
    row->addWidget(m_scrubber, 1);
    row->addWidget(m_duration);
    row->addWidget(m_noSound);
    m_volumeButton = addButton("sound", text("Volume"), [this] { showVolume(); });
    m_speedButton = addButton("speed", text("Speed"), [this] { showSpeeds(); });
    m_scrubber->setAccessibleName(text("Position"));
    connect(m_scrubber, &QAbstractSlider::sliderMoved, this, [this](int position) {
        if (m_movie)
            m_movie->seek(MoviePlayback::Time(position));
    });
}

QToolButton *IVPlayerView::addButton(
    const QString &iconName, const QString &toolTip, std::function<void()> action)
{
    auto *button = new QToolButton;
    button->setObjectName(iconName);
    button->setIcon(icon(iconName));
    button->setIconSize({24, 24});
    button->setFixedSize(32, 32);
    button->setToolTip(toolTip);
    button->setAccessibleName(toolTip);
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    connect(button, &QToolButton::clicked, this, [this, action = std::move(action)] {
        if (!m_movie)
            return;
        action();
        showOverlay();
    });
    m_controls->layout()->addWidget(button);
    return button;
}

void IVPlayerView::setMovie(MoviePlayback *movie)
{
    if (m_movie)
        m_movie->disconnect(this);
    m_movie = movie;
    if (!movie) {
        m_rest.stop();
        hide();
        return;
    }
    connect(movie, &MoviePlayback::changed, this, &IVPlayerView::showState);
    showState();
    showOverlay();
}

void IVPlayerView::showState()
{
    m_failure->setText(m_movie->obstacle());
    m_failure->setVisible(!m_movie->obstacle().isEmpty());
    m_controls->setVisible(m_movie->obstacle().isEmpty());
    m_elapsed->setText(clockText(m_movie->position()));
    m_duration->setText(clockText(m_movie->duration()));
    if (!m_scrubber->isSliderDown()) {
        m_scrubber->setMaximum(sliderValue(m_movie->duration()));
        m_scrubber->setValue(sliderValue(m_movie->position()));
    }
    if (std::exchange(m_showsPlaying, m_movie->isPlaying()) != m_movie->isPlaying()) {
        m_playButton->setIcon(icon(m_showsPlaying ? "pause" : "play"));
        showOverlay();
    }
    place();
}

// ---- Volume and speed

void IVPlayerView::showVolume()
{
    auto *slider = new QSlider(Qt::Vertical);
    slider->setAccessibleName(text("Volume"));
    slider->setRange(0, 100);
    slider->setValue(qRound(100 * GeneralPrefs::sharedPrefs().movieVolume()));
    connect(slider, &QSlider::valueChanged, this,
        [](int value) { GeneralPrefs::sharedPrefs().movieVolume.set(float(value) / 100); });
    auto *plate = new QWidget;
    plate->setFixedSize(40, 120);
    (new QHBoxLayout(plate))->addWidget(slider, 0, Qt::AlignHCenter);
    auto *menu = new QMenu(this);
    auto *entry = new QWidgetAction(menu);
    entry->setDefaultWidget(plate);
    menu->addAction(entry);
    popUp(menu, *m_volumeButton);
}

void IVPlayerView::showSpeeds()
{
    auto *menu = new QMenu(this);
    for (const double rate : {0.5, 1.0, 1.5, 2.0}) {
        QAction *entry = menu->addAction(
            QString::number(rate) + u'×', m_movie, [rate, movie = m_movie] { movie->setRate(rate); });
        entry->setCheckable(true);
        entry->setChecked(rate == m_movie->rate());
    }
    popUp(menu, *m_speedButton);
}

void IVPlayerView::popUp(QMenu *menu, const QWidget &button)
{
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const QSize size = menu->sizeHint();
    menu->popup(button.mapToGlobal(QPoint((button.width() - size.width()) / 2, -size.height())));
}

// ---- Coming and going

bool IVPlayerView::eventFilter(QObject *, QEvent *event)
{
    if (m_movie && event->type() == QEvent::Resize)
        place();
    else if (m_movie && event->type() == QEvent::MouseMove)
        showOverlay();
    return false;
}

void IVPlayerView::place()
{
    const QRect room = m_canvas.viewport()->geometry();
    const int below = window()->isFullScreen() ? roomForScreenPanel : 4;
    m_volumeButton->setVisible(room.width() >= widthForAllButtons);
    m_speedButton->setVisible(room.width() >= widthForAllButtons);
    m_noSound->setVisible(room.width() >= widthForNotes && m_movie->lacksSoundOutput());
    setGeometry(room.x() + look::spacing, room.y() + room.height() - below - playerHeight,
        room.width() - 2 * look::spacing, playerHeight);
}

void IVPlayerView::showOverlay()
{
    show();
    fadeTo(1);
    m_rest.start();
}

// Not from under the hand; the timer asks again.
void IVPlayerView::hideOverlay()
{
    if (underMouse() || m_scrubber->isSliderDown() || QApplication::activePopupWidget())
        return;
    m_rest.stop();
    if (m_showsPlaying)
        fadeTo(0);
}

void IVPlayerView::fadeTo(double opacity)
{
    if (m_fading.endValue() == opacity)
        return;
    m_fading.stop();
    m_fading.setEndValue(opacity);
    m_fading.start();
}
