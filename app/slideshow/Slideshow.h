#pragma once

#include "IVImage.h"
#include "SleepInhibitor.h"
#include "SlideshowMusic.h"
#include "SlideshowView.h"

#include <chrono>
#include <optional>
#include <stop_token>

#include <QTimer>

class CanvasLoader;
class ImageViewCanvas;
class IVObjectsController;

// Steps a loader through its list by the clock. What comes to the canvas is shown as a slide above it, so the
// user's own steps are slides too, and in a pause the canvas shows the same image.
class Slideshow : public QObject {
    Q_OBJECT
public:
    enum class State { Stopped, Playing, Paused };

    Slideshow(ImageViewCanvas &canvas, CanvasLoader &loader, QObject *parent = nullptr);
    ~Slideshow() override;

    State state() const { return m_state; }
    void play(); // from the list's current image
    void pause();
    void stop();
    void advance(); // as when the time of a slide is over
    // The one that gives way by the clock, as long as it fills more of the screen than the next, which the
    // canvas may have already.
    const std::shared_ptr<IVImage> &leavingImage() const { return m_leaving; }

Q_SIGNALS:
    void stateChanged();

private:
    void setState(State state);
    void shuffleFrom(const std::shared_ptr<IVImage> &first);
    void followCanvas();
    void followPages();
    void drawSlide();
    void slideDrawn(Slide slide);
    void playMovie();
    void dropMovie();
    void setMusicPlaying(bool isPlaying);
    void stay();
    void forgetLeavingImage();

    ImageViewCanvas &m_canvas;
    CanvasLoader &m_loader;
    State m_state = State::Stopped;
    IVObjectsController *m_unshuffled = nullptr; // the loader's own list, while it has a shuffled copy
    std::optional<SleepInhibitor> m_inhibitor;
    SlideshowMusic m_music{this};
    bool m_isMusicPlaying = false;

    SlideshowView *m_view = nullptr; // from the first show on
    std::shared_ptr<IVImage> m_image; // of the slide on screen, or in work
    bool m_isNewSlide = false; // the one in work isn't just another look of that on screen
    std::shared_ptr<MoviePlayback> m_movie; // of the slide on screen
    std::stop_source m_drawing;
    std::chrono::milliseconds m_initialDelay{};
    std::chrono::milliseconds m_initialPosition{}; // in the movie that a pause was in
    QTimer m_clock;
    std::shared_ptr<IVImage> m_leaving;
    QTimer m_halfway; // of a transition
};
