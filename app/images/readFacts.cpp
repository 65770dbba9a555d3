#include "readFacts.h"

ImageList readFacts(
    const ImageList &images, FileCrew &crew, std::chrono::milliseconds time, const std::stop_token &stop)
{
    std::vector<uint64_t> disks;
    disks.reserve(size_t(images.size()));
    for (const auto &image : images)
        disks.push_back(image->fsRef().identity().device);
    const auto read = [images](size_t i) { images[qsizetype(i)]->facts(); };
    ImageList known;
    for (const size_t i : crew.work(disks, read, time, stop))
        known.append(images[qsizetype(i)]);
    return known;
}
