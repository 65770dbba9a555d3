#include "PictureState.h"

#include "Sidecars.h"

PictureState PictureState::of(const std::filesystem::path &picture)
{
    const auto file = FileState::ofTarget(picture);
    return {file, file ? FileState::ofTarget(KXImageIO::findSidecar(picture)) : std::nullopt};
}

size_t PictureState::number() const
{
    size_t number = 1;
    for (const auto &file : {picture, sidecar})
        number = file ? qHashMulti(number, file->size, file->contentTime) : qHash(0, number);
    return number;
}
