#pragma once

#include "PictureGeometry.h"

#include <cstdint>
#include <span>

#include <QByteArray>

// Photoshop's resources of a picture that is saved over itself: copyright, clipping paths, guides and more.
// Out go those that the new file tells elsewhere, and what doesn't hold for its pixels.
QByteArray revisedResources(std::span<const uint8_t> resources, const PictureGeometry &geometry);
