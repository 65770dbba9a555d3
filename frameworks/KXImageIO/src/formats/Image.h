#pragma once

#include "IOStream.h"
#include "ImageContainer.h"
#include "ImageLoadFlags.h"

#include <atomic>
#include <filesystem>
#include <functional>
#include <mutex>
#include <span>
#include <stop_token>
#include <string>

namespace KXImageIO {

// One picture, in a file or in memory. It lives in a std::shared_ptr. Nothing is read before the first load;
// a load runs on the thread that asks for it, while others may look at what has arrived, stop it, or wait for
// it with a load of their own.
class Image : public ImageContainer {
public:
    enum class State { Failed = 1, NotLoaded = 4, Loaded = 5, Loading = 6 };

    // The path is empty for a picture that is in no file.
    explicit Image(std::filesystem::path path);

    std::filesystem::path path() const;
    // Follows a file that was moved.
    void renamedTo(const std::filesystem::path &path);
    std::shared_ptr<ImageGroup> getImageGroup() const override;

    ReadingQuality quality() const;
    void setQuality(ReadingQuality quality);

    State state() const { return m_state; }
    // Why the last load failed; empty otherwise. For a file that is no picture, getImageUTI() tells what it
    // is.
    std::string failure() const;

    // Drops what there is, chooses the reader by the file's content and loads. True when there is a picture.
    // A load that was stopped leaves the image as it was before the first one.
    bool reload(std::stop_token stop = {});
    // The same from bytes, which must stay until it returns.
    bool reload(std::span<const uint8_t> bytes, std::stop_token stop = {});
    // A load that leaves out the pixels: metadata, size and the format of the first frame are those that a
    // whole one gives. All later loads of this image leave them out too.
    bool loadHeader(std::span<const uint8_t> bytes = {});
    // PictureMark::pixels, of a picture that was read from a file.
    uint64_t pixelsMark() const { return m_pixelsMark; }
    // Stops the running load, if there is one.
    void abort();
    // Drops pixels and metadata, unless a load is running.
    void freeBuffers();

    // The same picture, at most this large: made from the pixels when there are any, else to be loaded at
    // that size.
    std::shared_ptr<Image> thumbnailOfSize(KXSize size, ReadingQuality quality) const;

    // The size that fits into the box and keeps the aspect ratio.
    static KXSize resize(KXSize size, KXSize box, bool enlarge);

private:
    using OpenStream = std::function<std::unique_ptr<IOStream>(const std::stop_token &)>;

    bool load(const OpenStream &open, std::stop_token stop);
    ImageLoadFlags loadFlags() const;
    void read(IOStream &stream, const std::stop_token &stop);
    void unload();
    void fail(const std::string &reason, const std::string &type = {});

    std::mutex m_loadMutex; // held for the whole of a load; taken before the other
    mutable std::mutex m_mutex;
    ImageLoadFlags m_flags;
    std::shared_ptr<ImageGroup> m_group;
    std::stop_source m_stop;
    std::string m_failure;
    std::atomic<State> m_state = State::NotLoaded;
    std::atomic<uint64_t> m_pixelsMark = 0;
};

} // namespace KXImageIO
