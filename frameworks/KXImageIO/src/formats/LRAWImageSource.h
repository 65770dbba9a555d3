#pragma once

#include "ImageSource.h"

#include <memory>

class LibRaw;

namespace KXImageIO {

struct Probe;

// Camera raw. Thumbnails and the first look come from the picture that the camera has put into the file; only
// full quality develops the data of the sensor.
class LRAWImageSource : public ImageSource {
public:
    LRAWImageSource();
    ~LRAWImageSource() override;

    static bool checkImageFormat(const Probe &probe);

protected:
    void loadImageHeader() override;
    void loadImageData() override;

private:
    void readMetadata();
    void setRawUTI();
    bool loadThumbnail();
    void develop();
    void setUpDevelopment();
    void checkResult(int result);

    std::unique_ptr<LibRaw> m_raw;
    KXSize m_visibleSize; // of the sensor, without its covered border
};

} // namespace KXImageIO
