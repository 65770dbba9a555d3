#pragma once

#include "ImageSource.h"
#include "ImageSourceFactory.h"

#include <cstdio>
#include <vector>

#include <jpeglib.h>

namespace KXImageIO {

// JPEG, sequential and progressive. A reduced load decodes fewer frequencies and hence fewer pixels.
class JPEGImageSource : public ImageSource {
public:
    JPEGImageSource();
    ~JPEGImageSource() override;

    static bool checkImageFormat(const Probe &probe) { return probe.startsWith("\xFF\xD8"); }

protected:
    void loadImageHeader() override;
    void loadImageData() override;

private:
    void openStream();
    void keepMarkers(unsigned longest);
    void fillInputBuffer();
    void noteEarlyMarker();
    void endRows();
    void skipInputData(long count);
    void checkProgress();

    void chooseScale();
    void chooseColors();
    LayerFormat layerFormat() const;
    void readMarkers();
    void noteCompression();
    std::shared_ptr<const ICCProfile> readICCProfile() const;
    int readRows(std::vector<uint8_t> &batch, size_t rowBytes, int count);

    jpeg_decompress_struct m_jpeg{};
    jpeg_error_mgr m_errors{};
    jpeg_source_mgr m_source{};
    jpeg_progress_mgr m_progress{};
    std::vector<uint8_t> m_input;
    size_t m_zeros = 0; // that came last
    int m_rowsWithData = 0; // of a file that ends early; else all
};

} // namespace KXImageIO
