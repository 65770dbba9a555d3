#include "ExifKey.h"
#include "Frame.h"
#include "Image.h"
#include "ImageIOInitialize.h"
#include "systemImages.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <iostream>
#include <optional>
#include <string>
#include <vector>

using namespace KXImageIO;

namespace {

constexpr char usage[] = "imagedump FILE [--size WxH] [--frame N] [--pam OUT] [--tags]";

struct Options {
    std::string file;
    std::optional<KXSize> size;
    size_t frame = 0;
    std::string pam;
    bool tags = false;
};

Options parse(std::vector<std::string> arguments)
{
    Options options;
    for (size_t i = 0; i < arguments.size(); ++i) {
        auto value = [&] { return arguments.at(++i); };
        if (arguments[i] == "--size") {
            KXSize size;
            if (std::sscanf(value().c_str(), "%dx%d", &size.width, &size.height) != 2)
                throw std::invalid_argument(usage);
            options.size = size;
        } else if (arguments[i] == "--frame") {
            options.frame = std::stoul(value());
        } else if (arguments[i] == "--pam") {
            options.pam = value();
        } else if (arguments[i] == "--tags") {
            options.tags = true;
        } else {
            options.file = arguments[i];
        }
    }
    if (options.file.empty())
        throw std::invalid_argument(usage);
    return options;
}

std::string text(KXSize size)
{
    return std::to_string(size.width) + "x" + std::to_string(size.height);
}

// Grey is written as RGB. Sample is uint8_t or, for all layers of more than 8 bits, float.
template <typename Sample> void writePam(const Layer &layer, std::ostream &out)
{
    const bool cmyk = layer.format().colorModel == ColorModel::CMYK;
    const size_t channels = cmyk || layer.format().alpha ? 4 : 3;
    const char *type = cmyk ? "CMYK" : channels == 4 ? "RGB_ALPHA" : "RGB";
    out << "P7\nWIDTH " << layer.size().width << "\nHEIGHT " << layer.size().height << "\nDEPTH " << channels
        << "\nMAXVAL " << (sizeof(Sample) == 1 ? 255 : 65535) << "\nTUPLTYPE " << type << "\nENDHDR\n";

    constexpr int bandRows = 64;
    const size_t width = size_t(layer.size().width);
    std::vector<Sample> band(width * 4 * bandRows);
    std::string row;
    for (int y = 0; y < layer.size().height; y += bandRows) {
        const int rows = std::min(bandRows, layer.size().height - y);
        std::fill(band.begin(), band.end(), Sample(0));
        layer.copyToRGBA(band.data(), {0, y, int(width), rows}, width * 4 * sizeof(Sample));
        row.clear();
        for (size_t i = 0; i < width * 4 * size_t(rows); ++i) {
            if (i % 4 >= channels)
                continue;
            if constexpr (sizeof(Sample) == 1) {
                row += char(band[i]);
            } else {
                const int value = int(std::clamp(band[i], Sample(0), Sample(1)) * 65535 + Sample(0.5));
                row += {char(value >> 8), char(value)};
            }
        }
        out << row;
    }
}

void writePam(const Layer &layer, const std::string &path)
{
    std::ofstream out(path, std::ios::binary);
    if (int(layer.format().type) <= int(BitmapType::UInt8))
        writePam<uint8_t>(layer, out);
    else
        writePam<float>(layer, out);
    if (!out.flush())
        throw std::runtime_error("can't write " + path);
}

// A tag that the library doesn't list goes by its numbers.
std::string name(const Tag &tag, Metadata::Model model)
{
    const ExifKey key(tag);
    if (key.isValid())
        return key.text();
    return std::to_string(model) + '.' + std::to_string(tag.parent) + '.' + std::to_string(tag.number);
}

void printTags(const Metadata &metadata)
{
    for (int i = Metadata::Image; i <= Metadata::ImageIO; ++i) {
        const auto model = Metadata::Model(i);
        for (const auto &tag : metadata.tags(model))
            std::cout << name(*tag, model) << '=' << tag->valueText() << '\n';
    }
}

int dump(const Options &options)
{
    auto image = std::make_shared<Image>(options.file);
    image->setQuality(ReadingQuality::Full);
    if (options.size)
        image = image->thumbnailOfSize(*options.size, ReadingQuality::Thumbnail);
    const bool loaded = image->reload();
    const auto frames = image->frames();
    std::cout << "state=" << int(image->state()) << "\ntype=" << image->getImageUTI()
              << "\nsize=" << text(image->size()) << "\nframes=" << frames.size()
              << "\norientation=" << image->calcOrientation() << '\n';
    if (options.tags)
        printTags(image->metadata());
    if (!loaded) {
        std::cerr << image->failure() << '\n';
        return 1;
    }
    if (!options.pam.empty())
        writePam(*frames.at(options.frame)->getCompositeLayer({}), options.pam);
    return 0;
}

} // namespace

int main(int argc, char **argv)
try {
    ImageIOInitialize();
    installSystemImages();
    return dump(parse({argv + 1, argv + argc}));
} catch (const std::exception &error) {
    std::cerr << error.what() << '\n';
    return 1;
}
