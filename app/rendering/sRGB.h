#pragma once

struct PixelSpan;

// The coding of sRGB. It goes on evenly above 1, and below 0 it mirrors, so that colours of other spaces
// pass.
double encodedSRGB(double linear);
double decodedSRGB(double encoded);

void encodeSRGB(PixelSpan &pixels);
void decodeSRGB(PixelSpan &pixels);
