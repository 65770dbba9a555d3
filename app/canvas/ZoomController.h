#pragma once

#include <optional>

#include <QList>
#include <QObject>
#include <QPointF>

class CommandTarget;
class QWidget;

// How large pictures appear in one canvas, or in several side by side. A scale of 1 shows an image pixel as a
// point, or as a device pixel if the user prefers that.
class ZoomController : public QObject {
    Q_OBJECT
public:
    enum class Mode {
        Scale,
        Fit, // pictures are never enlarged
        FitScreen,
        FillScreen, // the shorter side fills the view, the longer one scrolls
    };
    // A point of the canvas that keeps its place in the picture. None: the middle.
    using Anchor = std::optional<QPointF>;

    // The scale some steps on. Between two steps, the nearest one in that direction is the first.
    static double stepFrom(double scale, int steps);

    // What the user has chosen.
    struct Choice {
        Mode mode;
        double scaleFactor;
        bool operator==(const Choice &) const = default;
    };

    Mode mode() const { return m_mode; }
    void setMode(Mode mode);
    bool isActualSize() const { return m_mode == Mode::Scale && m_scaleFactor == 1; }

    double scaleFactor() const { return m_scaleFactor; } // for Mode::Scale
    void setScaleFactor(double scale, Anchor anchor = {});
    void zoomBy(int steps, Anchor anchor = {});

    // Mode::Fit for a while, without being the user's choice. Unless they make another one, that returns.
    void fitForNow();
    void returnToChoice();
    Choice choice() const { return m_suspended.value_or(Choice{m_mode, m_scaleFactor}); }

    // Canvases add themselves. One of them leads: steps count from the scale that it shows.
    void addImageView(const QWidget *canvas);
    void setImageView(const QWidget *canvas);
    const QWidget *imageView() const { return m_canvases.value(0); }
    // In the canvas that it is over. None when it is elsewhere.
    Anchor pointerLocation() const;
    // What the leading canvas shows, whatever the mode; it tells.
    void setCurrentScaleFactor(double scale);

    // For a slider from 0 to 100: 1/32 to 32, with 1 in the middle.
    double zoomValue() const;
    void setZoomValue(double value);

    // What menus and toolbars offer: "zoomIn", "zoomOut", "actualSize" and the modes.
    void addCommands(CommandTarget &target);

Q_SIGNALS:
    void changed(ZoomController::Anchor anchor);
    void currentScaleFactorChanged();

private:
    QList<const QWidget *> m_canvases; // the leading one first
    Mode m_mode = Mode::FitScreen;
    double m_scaleFactor = 1;
    std::optional<Choice> m_suspended;
    double m_currentScaleFactor = 1;
};
