#pragma once

#include <QRect>
#include <QSize>
#include <QTransform>

// Where a pixel of a stored frame appears once the frame is straightened, cropped, turned upright and scaled,
// in this order. Everything that draws, measures or crops a picture asks here.
struct PictureGeometry {
    QSize frameSize = {}; // image pixels, as stored
    // Degrees, clockwise, about the middle of the whole frame, which grows until no corner is blank.
    double angle = 0;
    QRect crop = {}; // image pixels of the straightened frame, as stored; null for all of it
    int orientation = 1; // 1 to 8, as cameras write it
    double scale = 1; // device pixels an image pixel

    // The part of the straightened frame that is shown: the crop as far as the frame reaches.
    QRect shownRect() const;
    // Upright, in image pixels.
    QSize displayedSize() const;
    // Upright and scaled, in device pixels; at least 1 x 1.
    QSize outputSize() const;
    // From the frame's pixels to the output's, and back with inverted(). The part shown fills the output
    // exactly, so rounding the output's size changes the scale by a trifle.
    QTransform transform() const;
    // From the frame's pixels to those of the straightened frame, in which crops are given.
    QTransform straightening() const;
    // The scale that fits the upright picture into a box, never above 1 unless enlarging.
    double scaleToFit(QSize box, bool enlarge) const;

    // The same picture in stored orientation.
    PictureGeometry unturned() const;
    // Whether the orientation swaps width and height.
    bool isTransposed() const { return orientation >= 5 && orientation <= 8; }
    // Turns a picture of this size upright.
    static QTransform turning(QSizeF size, int orientation);

    bool operator==(const PictureGeometry &) const = default;
};
