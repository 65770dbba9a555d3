#include "PicturePointer.h"

#include <chrono>
#include <utility>

#include <QWidget>

namespace {

constexpr std::chrono::seconds longestRest{2};

} // namespace

PicturePointer::PicturePointer(QWidget &view, std::function<QCursor()> cursor)
    : m_view(view)
    , m_cursor(std::move(cursor))
{
    m_rest.setSingleShot(true);
    QObject::connect(&m_rest, &QTimer::timeout, &m_rest, [this] { hide(); });
}

void PicturePointer::hide()
{
    m_view.setCursor(Qt::BlankCursor);
}

void PicturePointer::show()
{
    if (m_view.cursor().shape() == Qt::BlankCursor)
        m_view.unsetCursor();
    update();
    if (m_isFullscreen)
        m_rest.start(longestRest);
    else
        m_rest.stop();
}

void PicturePointer::update()
{
    if (m_view.cursor().shape() == Qt::BlankCursor)
        return;
    if (const QCursor cursor = m_cursor(); m_view.cursor() != cursor)
        m_view.setCursor(cursor);
}

void PicturePointer::setFullscreen(bool fullscreen)
{
    m_isFullscreen = fullscreen;
    if (fullscreen)
        hide();
    else
        show();
}
