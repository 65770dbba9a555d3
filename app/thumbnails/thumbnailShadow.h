#pragma once

class QPainter;
class QRect;

// A soft shadow below and to the right of a picture.
void drawThumbnailShadow(QPainter &painter, const QRect &picture);
