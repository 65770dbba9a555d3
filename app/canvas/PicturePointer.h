#pragma once

#include <functional>

#include <QCursor>
#include <QTimer>

class QWidget;

// The pointer over a picture. Once it is hidden, it stays so until it moves; at rest, it leaves a full screen
// to the picture.
class PicturePointer {
public:
    PicturePointer(QWidget &view, std::function<QCursor()> cursor);

    void hide();
    void show();
    void update(); // the cursor may be another one
    void setFullscreen(bool fullscreen);

private:
    QWidget &m_view;
    const std::function<QCursor()> m_cursor;
    bool m_isFullscreen = false;
    QTimer m_rest;
};
