#pragma once

#include "TorvaPanel.h"

#include <functional>

#include <QPointer>
#include <QPropertyAnimation>
#include <QTimer>

class IVPlayerScrubberView;
class MoviePlayback;
class QAbstractScrollArea;
class QLabel;
class QMenu;
class QToolButton;

// The controls of a movie, at the bottom of its canvas. While it plays they go when the pointer rests. They
// take no keys. Of a movie that can't play they say why.
class IVPlayerView : public TorvaPanel {
    Q_OBJECT
public:
    explicit IVPlayerView(QAbstractScrollArea &canvas);

    void setMovie(MoviePlayback *movie); // none: hidden

private:
    void makeControls();
    QToolButton *addButton(const QString &iconName, const QString &toolTip, std::function<void()> action);
    void showVolume();
    void showSpeeds();
    void popUp(QMenu *menu, const QWidget &button);
    void showState();

    bool eventFilter(QObject *watched, QEvent *event) override;
    void place();
    void showOverlay();
    void hideOverlay();
    void fadeTo(double opacity);

    QAbstractScrollArea &m_canvas;
    QPointer<MoviePlayback> m_movie;
    bool m_showsPlaying = false;
    QWidget *const m_controls;
    QLabel *const m_failure;
    QLabel *const m_elapsed;
    QLabel *const m_duration;
    QLabel *const m_noSound;
    IVPlayerScrubberView *const m_scrubber;
    QToolButton *m_playButton = nullptr;
    QToolButton *m_volumeButton = nullptr;
    QToolButton *m_speedButton = nullptr;
    QTimer m_rest;
    QPropertyAnimation m_fading;
};
