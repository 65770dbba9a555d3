#pragma once

#include "IVImage.h"

#include <memory>

#include <QObject>

class QPainter;
class PictureTiles;

// Draws one image in one view: any part at any scale, at once, from the tiles that are ready. Main thread
// only.
class IVImageDrawable : public QObject {
    Q_OBJECT
public:
    IVImageDrawable(std::shared_ptr<IVImage> image, std::shared_ptr<Picture> picture);
    ~IVImageDrawable() override = default;

    const std::shared_ptr<IVImage> &image() const;
    // As displayed, in image pixels: straightened, cropped and upright.
    QSize size() const;

    // Draws the picture into a rectangle of the painter's device pixels, as far as the visible part needs it.
    void paint(QPainter &painter, const QRectF &placement, const QRectF &visible);
    // True when the visible part is drawn sharp and complete.
    bool isSharp() const;
    // The whole picture fitted into a box of device pixels, made while the caller waits.
    QImage imageOfSize(QSize box) const;

    int frame() const;
    void setFrame(int frame);
    int numberOfFrames() const;
    bool animates() const;
    void setAnimating(bool animating);

    void setShowOriginal(bool original);
    void setEnableProofing(bool proofing);
    // The colour as shown at a displayed image pixel.
    QColor getPixelColorAtLocation(QPoint pixel) const;

Q_SIGNALS:
    void ready(); // more can be drawn, or it looks different now
    void sizeChanged();
};
