/*
 * Reads a movie's header and draws a poster from it, by way of a separate process that opens the
 * file. openRecording() accepts whatever that process can open, and openMovie() only what also has
 * a picture. A failure to open or draw becomes a null or empty result; checkMovie() alone turns it
 * into an exception with a text for the user.
 */
#include "MoviePoster.h"

#include "DocumentProcess.h"
#include "FileFacts.h"
#include "Metadata.h"
#include "RecyclerManager.h"
#include "StillPicture.h"
#include "fileContents.h"
#include "text.h"

#include <algorithm>

using KXImageIO::DocumentProcess;
using KXImageIO::KXSize;

namespace {

// Memory holds a few frames and the tables, which are a small part of the file.
constexpr KXImageIO::DocumentBounds bounds{.leastBytes = 128 << 20, .largestFile = 4 << 20, .usualShare = 2};

std::unique_ptr<DocumentProcess> openRecording(
    const std::filesystem::path &recording, const std::stop_token &stop)
{
    const FileDescriptor file = openRegularFile(recording);
    if (!file.isOpen())
        return nullptr;
    try {
        return std::make_unique<DocumentProcess>("vosk-movie", file, stop, bounds);
    } catch (const std::exception &) {
        // A file that is refused and an opening that was stopped look the same to the caller.
        return nullptr;
    }
}

std::unique_ptr<DocumentProcess> openMovie(const std::filesystem::path &movie, const std::stop_token &stop)
{
    auto process = openRecording(movie, stop);
    // A recording without a picture, such as music, has an empty first page.
    return process && !process->pages().front().isEmpty() ? std::move(process) : nullptr;
}

MovieHeader headerOf(const DocumentProcess &movie)
{
    const KXSize size = movie.pages().front();
    const KXImageIO::DocumentNotes &notes = movie.notes();
    // A date that is missing or isn't in ISO form gives an invalid QDateTime.
    return {{size.width, size.height}, notes.orientation,
        QDateTime::fromString(QString::fromLatin1(notes.date), Qt::ISODate), notes.colors,
        notes.lateDuration};
}

KXSize sizeOfPoster(KXSize size)
{
    constexpr int64_t largestArea = 1 << 24;
    // Halving keeps the shape: 7680 x 4320 is above the 16777216 pixels allowed, and becomes 3840
    // x 2160. The lower limit of 1 keeps a very thin movie from losing a side.
    while (size.area() > largestArea)
        size = {std::max(1, size.width / 2), std::max(1, size.height / 2)};
    return size;
}

} // namespace

bool isMovieOrMusic(const std::filesystem::path &file, const std::stop_token &stop)
{
    return openRecording(file, stop) != nullptr;
}

std::optional<MovieHeader> movieHeader(const std::filesystem::path &movie)
{
    // An empty stop token never asks to stop, so this runs to its end.
    const auto process = openMovie(movie, {});
    return process ? std::optional(headerOf(*process)) : std::nullopt;
}

void checkMovie(const std::filesystem::path &movie)
{
    if (!movieHeader(movie))
        throw std::runtime_error(text("The movie can't be read").toStdString());
}

std::shared_ptr<Picture> moviePoster(const std::filesystem::path &movie, const std::stop_token &stop)
{
    const auto process = openMovie(movie, stop);
    if (!process)
        return nullptr;
    const MovieHeader header = headerOf(*process);
    const KXSize size = sizeOfPoster(process->pages().front());
    try {
        const auto pixels = process->draw(0, size, stop);
        // The QImage borrows the buffer, and expects four bytes for each pixel with no gap between
        // rows.
        const QImage image(pixels->room().data(), size.width, size.height, QImage::Format_RGB32);
        // Gets the movie's full size besides the image, which may have been reduced.
        const auto poster = RecyclerManager::make<StillPicture>(image, header.size, header.orientation);
        poster->setMetadata(std::make_shared<const KXImageIO::Metadata>(describedMetadata(header)));
        return poster;
    } catch (const std::exception &) {
        return nullptr;
    }
}
