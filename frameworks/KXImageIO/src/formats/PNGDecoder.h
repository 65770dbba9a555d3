#pragma once

#include "CodedColors.h"
#include "IOStream.h"
#include "KXRect.h"
#include "LayerFormat.h"

#include <memory>
#include <optional>
#include <vector>

#include <png.h>

namespace KXImageIO {

// One PNG picture. Whatever its depth and colours, its rows come as bytes: grey or RGB, and straight alpha
// where the file has any.
class PNGDecoder {
public:
    enum class Alpha { AsStored, Always };

    // Reads what stands before the pixels.
    PNGDecoder(IOStream &stream, Alpha alpha);

    KXSize size() const;
    LayerFormat format() const;
    size_t rowBytes() const;
    // An interlaced picture delivers all its rows several times, every time finer.
    int passes() const { return m_passes; }
    // The same rows must come back for every pass.
    void readRow(uint8_t *row);

private:
    struct Handle {
        ~Handle() { png_destroy_read_struct(&png, &info, nullptr); }
        png_structp png = nullptr;
        png_infop info = nullptr;
    };

    void chooseSamples(Alpha alpha);
    void chooseGamma();
    std::optional<CodedColors> codedColors() const;
    std::shared_ptr<const ICCProfile> measuredProfile() const;
    std::shared_ptr<const ICCProfile> readProfile() const;

    Handle m_handle;
    std::shared_ptr<const ICCProfile> m_profile;
    int m_passes = 1;
};

} // namespace KXImageIO
