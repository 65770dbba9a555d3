#include "SurfaceView.h"

#include "DisplayPrefs.h"

#include <algorithm>
#include <array>

#include <QFileInfo>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <QOpenGLWidget>

namespace {

// Empty when OpenGL doesn't work.
QByteArray openGLRenderer()
{
    QOpenGLContext context;
    if (!context.create() || context.format().majorVersion() < 2)
        return {};
    QOffscreenSurface surface;
    surface.create();
    if (!context.makeCurrent(&surface))
        return {};
    return reinterpret_cast<const char *>(context.functions()->glGetString(GL_RENDERER));
}

bool isOpenGLWorthwhile()
{
    if (qEnvironmentVariableIntValue("VOSK_SOFTWARE_OPENGL"))
        return !openGLRenderer().isEmpty();
    // Loading a driver takes long, only to learn that there is no card.
    constexpr std::array cards{"/dev/dri", "/dev/nvidiactl", "/dev/dxg"};
    if (std::ranges::none_of(cards, [](const char *card) { return QFileInfo::exists(card); }))
        return false;
    const QByteArray renderer = openGLRenderer().toLower();
    constexpr std::array software{"llvmpipe", "softpipe", "swrast", "software"};
    return !renderer.isEmpty()
        && std::ranges::none_of(software, [&](const char *name) { return renderer.contains(name); });
}

} // namespace

SurfaceView::Surface SurfaceView::bestSurface()
{
    if (!DisplayPrefs::sharedPrefs().enableOpenGL())
        return Surface::Painted;
    static const bool isWorthwhile = isOpenGLWorthwhile();
    return isWorthwhile ? Surface::OpenGL : Surface::Painted;
}

SurfaceView::SurfaceView(Surface surface, QWidget *parent)
    : QAbstractScrollArea(parent)
    , m_surface(surface)
{
    if (surface == Surface::OpenGL) {
        auto *widget = new QOpenGLWidget;
        widget->setUpdateBehavior(QOpenGLWidget::PartialUpdate); // what isn't painted again stays
        setViewport(widget);
    }
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
}
