#pragma once

#include "FileState.h"
#include "PictureMark.h"

// What tells a picture, as whoever has read its metadata found it.
struct SeenPicture {
    KXImageIO::PictureMark mark = {}; // without its shape
    FileState file = {}; // that had it; none where a sidecar has a say in it, or the mark lacks the time
};
