#include "readFacts.h"

ImageList workOn(const ImageList &images, FileCrew &crew, const FileCrew::Work &work,
    std::chrono::milliseconds time, const std::stop_token &stop)
{
    std::vector<uint64_t> disks;
    disks.reserve(size_t(images.size()));
    for (const auto &image : images)
        disks.push_back(image->fsRef().identity().device);
    ImageList done;
    for (const size_t i : crew.work(disks, work, time, stop))
        done.append(images[qsizetype(i)]);
    return done;
}

ImageList readFacts(
    const ImageList &images, FileCrew &crew, std::chrono::milliseconds time, const std::stop_token &stop)
{
    return workOn(
        images, crew, [images](size_t i) { images[qsizetype(i)]->facts(); }, time, stop);
}
