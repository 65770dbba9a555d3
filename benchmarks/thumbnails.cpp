// Loads all files given to thumbnails of 400 pixels, on all processors, as the program does.

#include "Frame.h"
#include "Image.h"

#include <atomic>
#include <iostream>
#include <thread>
#include <vector>

using namespace KXImageIO;

namespace {

bool makeThumbnail(const char *path)
{
    constexpr KXSize size{400, 400};
    const auto thumbnail = std::make_shared<Image>(path)->thumbnailOfSize(size, ReadingQuality::Thumbnail);
    if (!thumbnail->reload())
        return false;
    const auto layer = thumbnail->frames().front()->getCompositeLayer(size);
    std::vector<uint8_t> pixels(size_t(layer->size().area()) * 4);
    layer->copyToRGBA(pixels.data(), KXRect(layer->size()), size_t(layer->size().width) * 4);
    return true;
}

} // namespace

int main(int count, char **arguments)
{
    std::atomic<int> next = 1;
    std::atomic<bool> failed = false;
    {
        std::vector<std::jthread> workers;
        for (unsigned i = 0; i < std::thread::hardware_concurrency(); ++i) {
            workers.emplace_back([&] {
                for (int file = next++; file < count; file = next++) {
                    if (!makeThumbnail(arguments[file]))
                        failed = true;
                }
            });
        }
    }
    if (failed)
        std::cerr << "Some pictures could not be loaded\n";
    return failed;
}
