#include "MoviePoster.h"

#include "RecyclerManager.h"
#include "StillPicture.h"

std::optional<MovieHeader> movieHeader(const std::filesystem::path &movie)
{
    const MovieLibrary *library = MovieLibrary::shared();
    return library ? library->header(movie) : std::nullopt;
}

std::shared_ptr<Picture> moviePoster(const std::filesystem::path &movie, const std::stop_token &stop)
{
    const MovieLibrary *library = MovieLibrary::shared();
    const MovieStill still = library ? library->still(movie, stop) : MovieStill();
    if (still.image.isNull())
        return nullptr;
    return RecyclerManager::make<StillPicture>(still.image, still.size, still.orientation);
}
