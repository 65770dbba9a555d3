// benchmark-exporting TYPE EXTENSION SIDE FOLDER FILE…: exports the files into an empty folder. A side of 0
// keeps their size.

#include "BatchProcessorOperation.h"
#include "ImageIOInitialize.h"
#include "ProgramUpToImages.h"
#include "systemImages.h"

#include <iterator>
#include <string>

#include <QGuiApplication>

int main(int argc, char **argv)
{
    if (argc < 6)
        return 2;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    KXImageIO::ImageIOInitialize();
    installSystemImages();
    const ProgramUpToImages program;

    ImageList pictures;
    for (int i = 5; i < argc; ++i)
        pictures.append(IVImage::imageWithPath(argv[i]));
    if (pictures.contains(nullptr))
        return 2;
    const int side = std::stoi(argv[3]);
    const std::filesystem::path folder = std::filesystem::absolute(argv[4]);
    BatchProcessorOperation(pictures, {.destinationFolder = folder, .extension = argv[2]},
        {.type = argv[1], .box = {side, side}, .turnsBox = true, .orientBitmap = false})
        .run({});
    return std::distance(std::filesystem::directory_iterator(folder), {}) == pictures.size() ? 0 : 1;
}
