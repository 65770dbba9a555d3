#include "MoviePoster.h"

#include "RecyclerManager.h"
#include "StillPicture.h"
#include "fileContents.h"
#include "openFiles.h"
#include "text.h"

std::optional<MovieHeader> movieHeader(const std::filesystem::path &movie)
{
    const FileDescriptor file = openRegularFile(movie);
    const MovieLibrary *library = file.isOpen() ? MovieLibrary::shared() : nullptr;
    return library ? library->header(pathOfOpenFile(file)) : std::nullopt;
}

void checkMovie(const std::filesystem::path &movie)
{
    if (!movieHeader(movie))
        throw std::runtime_error(text("The movie can't be read").toStdString());
}

std::shared_ptr<Picture> moviePoster(const std::filesystem::path &movie, const std::stop_token &stop)
{
    const FileDescriptor file = openRegularFile(movie);
    const MovieLibrary *library = file.isOpen() ? MovieLibrary::shared() : nullptr;
    const MovieStill still = library ? library->still(pathOfOpenFile(file), stop) : MovieStill();
    if (still.image.isNull())
        return nullptr;
    return RecyclerManager::make<StillPicture>(still.image, still.size, still.orientation);
}
