#pragma once

#include "Renderer.h"

#include <QColor>

// The colour at a pixel of the upright picture, in image pixels. Invalid where nothing is drawn.
QColor pixelColor(RenderImage image, QPoint pixel, const Renderer &renderer);
