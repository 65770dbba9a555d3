#pragma once

// Red, green, blue and alpha, worked on at once.
using Pixel = float __attribute__((vector_size(16)));
