#pragma once

#include <QBrush>

// What the settings put behind a picture's transparent pixels; no brush where the ground shows through.
// `ratio` is how many units of the painter make a point.
QBrush transparencyBackdrop(double ratio = 1);
