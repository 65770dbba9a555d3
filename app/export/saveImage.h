#pragma once

#include "SavedPicture.h"

#include <filesystem>
#include <stdexcept>
#include <stop_token>

class UnfinishedItem;

struct SaveOptions {
    bool replaces = false; // else a name that is taken is the error std::errc::file_exists
    // Of the picture's own file, if the user agrees to replace another than was loaded.
    std::optional<FileState> newer = {};
    std::stop_token stop = {};
    SavedPicture::Progress progress = {};
    // Gives a new file its name, for whoever saves many and waits for the disk once.
    std::function<void(const UnfinishedItem &)> place = {};
    // Saved over itself, a picture can have its original again, as long as that is in the trash. Gets the
    // function that brings it back, on a worker, and throws what is in the way.
    std::function<void(const std::function<void()> &bringBack)> hasReplacedItself = {};
};

// The picture is damaged. The file stands, with as much as could be read.
struct SavedInPart : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The picture is saved, without all that the original has: pages, or what stood beside it.
struct SavedWithLess : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Saves a picture as a file, which appears whole or not at all. For workers, any number at once; throws like
// a SavedPicture, or SavedInPart or SavedWithLess.
//
// Saved over itself, a picture keeps all edits but those that are in its pixels now, and the words, date and
// place that the file tells without them. A copy of the original with its edits goes to the trash, where
// there is one. That is refused when it is protected, or
// frames, rows, a newer edit or another program's version would be lost. Any other file that is replaced goes
// to the trash with its companions, and leaves the new one nothing.
void saveImage(IVImage &image, const std::filesystem::path &file, const SaveSettings &settings,
    const SaveOptions &options = {});

// Gives one new file its name and waits for the disk. What it replaces goes to the trash, where there is one.
void placeAlone(const UnfinishedItem &made, const std::filesystem::path &file, bool replaces);

// Whether saving the picture there is saving it over itself.
bool isOwnFile(const std::filesystem::path &picture, const std::filesystem::path &file);
