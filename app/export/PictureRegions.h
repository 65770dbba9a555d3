#pragma once

#include "PictureGeometry.h"

#include <vector>

#include <exiv2/xmp_exiv2.hpp>

// Whether the picture was cropped or straightened.
bool isCut(const PictureGeometry &geometry);

// The parts of a picture that people and programs have marked, such as faces, turn with its pixels. Once it
// is cropped or straightened, none holds.
void turnRegions(Exiv2::XmpData &xmp, const PictureGeometry &geometry);

// The same for what Exif notes in pixels: a middle, and maybe a diameter or width and height. Empty when it
// doesn't hold any more.
std::vector<int> turnedArea(const std::vector<int> &area, const PictureGeometry &geometry);
