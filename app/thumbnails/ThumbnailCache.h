#pragma once

#include "IVEditingContext.h"
#include "IVImage.h"

#include <filesystem>
#include <memory>
#include <stop_token>

// Small copies of pictures, which stay in the database for the next time: the whole frame as it is stored,
// without edits, so that it can be drawn with those of any moment. Safe to use from any thread.
class ThumbnailCache {
public:
    explicit ThumbnailCache(const std::filesystem::path &database)
        : m_database(database)
    {
    }

    // What draws an image into a box (device pixels): the copy that is stored, if it is of the file as it is
    // now and large enough.
    std::shared_ptr<const Picture> find(const IVImage &image, QSize box);
    // The same from the file, which leaves a copy. None when it fails or is stopped.
    std::shared_ptr<const Picture> make(IVImage &image, QSize box, const std::stop_token &stop);

    IVEditingContext &database() { return m_database; }

private:
    // Of this version of the file.
    std::optional<DBThumbnail> current(const IVImage &image, const PictureState &version);

    IVEditingContext m_database;
};

// How a picture with these edits fits into a box.
PictureGeometry thumbnailGeometry(const Picture &picture, const Edits &edits, QSize box);
