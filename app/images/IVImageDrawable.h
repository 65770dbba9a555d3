#pragma once

#include "IVColorSpace.h"
#include "IVImage.h"
#include "PictureTiles.h"

#include <memory>

#include <QColor>
#include <QObject>
#include <QTimer>

// Draws one image in one view: any part at any scale, at once, from the tiles that are ready. Main thread
// only; it needs an ImageManager.
class IVImageDrawable : public QObject {
    Q_OBJECT
public:
    // The picture may still be loading.
    IVImageDrawable(std::shared_ptr<IVImage> image, std::shared_ptr<const Picture> picture);

    const std::shared_ptr<IVImage> &image() const { return m_image; }
    const std::shared_ptr<const Picture> &picture() const { return m_picture; }
    // As displayed, in image pixels: straightened, cropped and upright. Empty until something has arrived.
    QSize size() const { return m_size; }

    // Draws the picture into a rectangle of the painter's device pixels, as far as the visible part needs it.
    void paint(QPainter &painter, const QRect &placement, const QRect &visible);
    // The same for those who know the scale that the placement was rounded from. Above 1, image pixels are
    // squares unless they shall be smooth.
    void paint(QPainter &painter, const QRect &placement, const QRect &visible, double scale, bool isSmooth);
    // True when the last painting was sharp and complete.
    bool isSharp() const { return m_picture->isComplete() && m_tiles->isSharp(); }
    // It left a part blank for good, which can't be drawn.
    bool hasFailed() const { return m_tiles->hasFailed(); }
    bool hasAlpha() const;
    // The whole picture fitted into a box of device pixels, made while the caller waits.
    QImage imageOfSize(QSize box) const;
    // How any frame looks in such a box, for a worker to draw.
    RenderImage frameInBox(int frame, QSize box) const;
    PictureGeometry geometry(double scale) const { return renderImage(m_frame, scale).geometry; }

    int frame() const { return m_frame; }
    void setFrame(int frame);
    int numberOfFrames() const { return m_picture->numberOfFrames(); }
    bool animates() const { return m_picture->animates(); }
    bool isAnimating() const { return m_animation.isActive(); }
    void setAnimating(bool animating);

    void setShowOriginal(bool original); // without adjustments
    void setProofing(IVColorSpace::Pointer device); // none: no proofing
    // Shown in place of the stored crop, angle and orientation, while the user is about to change them.
    void setLocalCrop(const std::optional<Edits::Frame> &crop);
    // The colour of a displayed image pixel, without proofing.
    QColor getPixelColorAtLocation(QPoint pixel, FilterKind kind = FilterKind::Unadjusted) const;

Q_SIGNALS:
    void ready(); // more can be drawn, or it looks different now
    void sizeChanged();
    void lookChanged(); // of all frames

private:
    RenderImage renderImage(int frame, double scale) const;
    void look();
    void showFrame();
    void takeWhatArrived();
    void showNextFrame();
    void startAnimationTimer();

    const std::shared_ptr<IVImage> m_image;
    const std::shared_ptr<const Picture> m_picture;
    const std::shared_ptr<PictureTiles> m_tiles;
    QSize m_size;
    int m_frame = 0;
    bool m_showsOriginal = false;
    IVColorSpace::Pointer m_proofing;
    std::optional<Edits::Frame> m_localCrop;
    QTimer m_arrival;
    QTimer m_animation;
};
