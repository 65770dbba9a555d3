#include "IVImageDrawable.h"
#include "ImageIOInitialize.h"
#include "ProgramUpToImages.h"
#include "systemImages.h"

#include <cstdio>
#include <iostream>
#include <stdexcept>
#include <string>
#include <vector>

#include <QGuiApplication>

namespace {

constexpr char usage[] = "canvasdump FILE OUT.png --size WxH";

void dump(const std::vector<std::string> &arguments)
{
    int width = 0;
    int height = 0;
    if (arguments.size() != 4 || arguments[2] != "--size"
        || std::sscanf(arguments[3].c_str(), "%dx%d", &width, &height) != 2)
        throw std::invalid_argument(usage);

    const ProgramUpToImages program;
    const auto image = IVImage::imageWithPath(arguments[0]);
    const auto picture = image ? image->load() : nullptr;
    if (!picture)
        throw std::runtime_error("can't load " + arguments[0]);
    if (!IVImageDrawable(image, picture).imageOfSize({width, height}).save(arguments[1].c_str(), "PNG"))
        throw std::runtime_error("can't write " + arguments[1]);
}

} // namespace

int main(int argc, char **argv)
try {
    const QGuiApplication application(argc, argv);
    KXImageIO::ImageIOInitialize();
    installSystemImages();
    dump({argv + 1, argv + argc});
} catch (const std::exception &error) {
    std::cerr << error.what() << '\n';
    return 1;
}
