#pragma once

#include "transferCurves.h"

struct PixelSpan;

using KXImageIO::decodedSRGB;
using KXImageIO::encodedSRGB;

void encodeSRGB(PixelSpan &pixels);
void decodeSRGB(PixelSpan &pixels);
