#pragma once

#include "FullscreenAccessoryController.h"

class CanvasLoader;

// The panel at the top of a full screen: the window's bars, and below them a strip to choose the image from.
class FullscreenThumbnails : public FullscreenAccessoryController {
    Q_OBJECT
public:
    FullscreenThumbnails(const QList<QWidget *> &bars, const CanvasLoader &loader, QWidget *window);

private:
    QSize sizeIn(QSize window) const override { return {window.width(), sizeHint().height()}; }
};
