#pragma once

#include "ImageSource.h"
#include "SystemImageSource.h"

namespace KXImageIO {

struct Probe;

// The last resort: whatever the system's decoder opens.
class CGImageSource : public ImageSource {
public:
    // Everything but documents that describe pages.
    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageData() override;

private:
    void readMetadata(const SystemImageSource::Blocks &blocks);
    void writePicture(const SystemImageSource::Picture &picture);
    template <typename T> void writeRows(const SystemImageSource::Picture &picture);
};

} // namespace KXImageIO
