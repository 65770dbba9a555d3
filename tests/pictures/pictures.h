#pragma once

#include "Image.h"
#include "support.h"

#include <array>
#include <filesystem>
#include <string>
#include <vector>

// Pictures made by other people's programs, and what the library makes of them.

// A folder with the pictures from which the others are made: photo.png with many colours, alpha.png,
// grey.png, few.png with 16 colours, bits.png in black and white, and raw.dng. The rows of the first five
// fill no whole number of words.
class PictureFolder : public TempFolder {
public:
    PictureFolder();

    // Runs a shell command in the folder and answers the file that it makes.
    std::string make(const std::string &command, const std::string &file) const;
};

std::shared_ptr<KXImageIO::Image> loadBytes(const std::string &bytes);
// Each starts from the file, as the program does.
std::shared_ptr<KXImageIO::Image> loadFile(const std::filesystem::path &file);
std::shared_ptr<KXImageIO::Image> loadHeader(const std::filesystem::path &file);
std::shared_ptr<KXImageIO::Image> loadThumbnail(const std::filesystem::path &file, int side);

// Loads the whole picture, and tells how much of the file that takes.
size_t bytesReadOf(const std::filesystem::path &file);

struct Pixels {
    KXImageIO::KXSize size;
    std::vector<float> samples; // red, green, blue, alpha from 0 to 1
};

Pixels pixelsOf(const KXImageIO::Image &image, size_t frame = 0);
// The first pixel on a screen of sRGB, from 0 to 255.
std::array<int, 3> shownColor(const KXImageIO::Image &image);
// What ImageMagick makes of a command's picture: "convert photo.png". Its alpha is straight.
Pixels referencePixels(const PictureFolder &folder, const std::string &command);

// The largest difference of a sample, in 255ths. Where both are transparent, colours don't count.
double difference(const Pixels &a, const Pixels &b);
