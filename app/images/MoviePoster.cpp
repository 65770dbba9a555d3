#include "MoviePoster.h"

#include "RecyclerManager.h"
#include "StillPicture.h"
#include "fileContents.h"
#include "text.h"

namespace {

// Another file may stand there a moment later.
std::filesystem::path pathOf(const FileDescriptor &file)
{
    return "/proc/self/fd/" + std::to_string(file);
}

} // namespace

std::optional<MovieHeader> movieHeader(const std::filesystem::path &movie)
{
    const FileDescriptor file = openRegularFile(movie);
    const MovieLibrary *library = file.isOpen() ? MovieLibrary::shared() : nullptr;
    return library ? library->header(pathOf(file)) : std::nullopt;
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
    const MovieStill still = library ? library->still(pathOf(file), stop) : MovieStill();
    if (still.image.isNull())
        return nullptr;
    return RecyclerManager::make<StillPicture>(still.image, still.size, still.orientation);
}
