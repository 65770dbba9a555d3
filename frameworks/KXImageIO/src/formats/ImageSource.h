#pragma once

#include "DecoderMemory.h"
#include "FilterWriter.h"
#include "IOStream.h"
#include "ImageLoadFlags.h"
#include "Metadata.h"

#include <memory>
#include <optional>
#include <stop_token>
#include <string_view>
#include <vector>

namespace KXImageIO {

class AnimationCanvas;
class Frame;
class ImageContainer;

// What a reader knows of a frame before it delivers its rows.
struct FrameDescription {
    KXSize fullSize{}; // the picture as stored
    // The frame in the pixels that the decoder delivers: smaller than the full size when it reduces by
    // itself. Left out: the full size.
    KXSize imageSize{};
    LayerFormat format{};
    // Of a frame that is given as a canvas: all that may differ from the frame before.
    std::optional<KXRect> changed{};
};

// The base of every reader. A reader decodes one picture once: its codec lives in its members and ends with
// it. Failures are exceptions; an EndOfData after the first row keeps the rows that came.
class ImageSource {
public:
    ImageSource() = default;
    ImageSource(const ImageSource &) = delete;
    ImageSource &operator=(const ImageSource &) = delete;
    virtual ~ImageSource() = default;

    // Runs the hooks and leaves frames and metadata in the container.
    void loadImage(
        ImageContainer &container, const ImageLoadFlags &flags, IOStream &stream, std::stop_token stop = {});
    // Of pixels that the decoder has turned, or that their container turns: what the camera noted no longer
    // holds. 0 when it does.
    int fixedOrientation() const { return m_fixedOrientation; }

protected:
    virtual void loadImageHeader() { }
    virtual void loadImageData() = 0;

    const ImageLoadFlags &flags() const { return *m_flags; }
    IOStream &stream() { return *m_stream; }
    ImageContainer &container() { return *m_container; }
    Metadata &metadata(); // the image's
    Frame &frame() { return *m_frame; }
    Metadata &frameMetadata();
    // Where nobody wants the rows, the reader ends when it asks for this: hand over metadata before.
    FilterWriter &writer();
    void writeCanvas(const AnimationCanvas &canvas);

    // Throws when the load must stop. Ask once for every few rows.
    void checkAborting() const;
    bool isAborting() const { return m_stop.stop_requested(); }
    const std::stop_token &stopToken() const { return m_stop; }

    // Starts the next frame: its layer and writer take the place of those before.
    void createFrame(const FrameDescription &description);
    void setUTI(std::string_view identifier, bool overwrite = false);
    // Replaces what the metadata say.
    void setOrientation(int orientation);
    // The same, whatever a sidecar says.
    void fixOrientation(int orientation);
    void setUpright() { fixOrientation(1); }
    void checkMemory(uint64_t pictureBytes) { stream().checkMemory(pictureBytes); }
    // For a decoder that keeps the whole picture in memory: checks, and waits until there is room beside
    // those of other loads. It stays taken until the next call or the reader's end.
    void holdMemory(uint64_t pictureBytes);
    void releaseMemory() { m_memory.reset(); }

    // Animations.
    void setDelay(size_t frame, double seconds);
    void setAnimates(size_t frames = 0); // 0 where the file doesn't tell

private:
    void loadFrames();
    // In a load of the header only, nobody wants any rows. A small copy shows the first frame; a second one
    // without rows tells that there are more.
    bool hasEnough() const;
    // Throws when the file has claimed too much by now.
    void countFrame(const FrameDescription &description, KXSize decoded);
    // Both answer the largest first.
    std::vector<std::shared_ptr<Layer>> newLayers(const FrameDescription &description, KXSize decoded);
    std::vector<std::shared_ptr<Layer>> copiedLayers() const;

    ImageContainer *m_container = nullptr;
    const ImageLoadFlags *m_flags = nullptr;
    IOStream *m_stream = nullptr;
    std::stop_token m_stop;
    std::shared_ptr<Frame> m_frame;
    std::unique_ptr<FilterWriter> m_writer;
    KXRect m_part; // of the canvas that the writer takes
    std::optional<DecoderMemory> m_memory;
    uint64_t m_costOfFrame = 0;
    uint64_t m_costOfFrames = 0; // so far
    uint64_t m_tilesOfFrames = 0;
    int m_frameCount = 0;
    bool m_animates = false;
    int m_fixedOrientation = 0;
};

} // namespace KXImageIO
