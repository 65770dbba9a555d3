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

    // What draws an image into a box (device pixels), decoded only when there is no copy. None when that
    // fails or is stopped.
    std::shared_ptr<const Picture> load(IVImage &image, QSize box, const std::stop_token &stop);
    // Of the file as it is now, or none.
    IVImage::MetadataPtr metadata(const IVImage &image) const;

    IVEditingContext &database() { return m_database; }

private:
    std::shared_ptr<const Picture> storedCopy(const IVImage &image, double date) const;

    IVEditingContext m_database;
};

// How a picture with these edits fits into a box.
PictureGeometry thumbnailGeometry(const Picture &picture, const Edits &edits, QSize box);
