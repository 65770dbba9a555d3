#pragma once

#include <QAbstractScrollArea>

// A view without a frame that paints all of its viewport, by the processor or through OpenGL. The painting
// code is the same for both.
class SurfaceView : public QAbstractScrollArea {
    Q_OBJECT
public:
    enum class Surface { Painted, OpenGL };
    // OpenGL, if the user wants it and a graphics card does the work. With VOSK_SOFTWARE_OPENGL=1 any
    // renderer will do.
    static Surface bestSurface();

    SurfaceView(Surface surface, QWidget *parent);

    Surface surface() const { return m_surface; }

private:
    const Surface m_surface;
};
