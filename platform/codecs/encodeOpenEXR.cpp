#include "encoders.h"
#include "transferCurves.h"

#include <array>
#include <vector>

#include <ImfHeader.h>
#include <ImfIO.h>
#include <ImfRgbaFile.h>

#include <QIODevice>

namespace {

// The library writes its last bytes in a destructor, where no failure could be told.
class EXROutput : public Imf::OStream {
public:
    explicit EXROutput(CallbackOutput &output)
        : Imf::OStream("")
        , m_output(output)
    {
    }

    void write(const char *data, int size) override { m_output.write(data, size_t(size)); }
    uint64_t tellp() override { return uint64_t(m_output.device.pos()); }
    void seekp(uint64_t position) override { m_output.device.seek(qint64(position)); }

private:
    CallbackOutput &m_output;
};

std::array<float, 256> lightOfSamples()
{
    std::array<float, 256> light;
    for (size_t i = 0; i < light.size(); ++i)
        light[i] = float(KXImageIO::decodedSRGB(double(i) / 255));
    return light;
}

void writeEXRRows(const OutputPicture &picture, CallbackOutput &output)
{
    const OutputPicture::Frame &frame = picture.frames.front();
    EXROutput stream(output);
    Imf::RgbaOutputFile file(stream, Imf::Header(frame.size.width(), frame.size.height()),
        picture.hasAlpha ? Imf::WRITE_RGBA : Imf::WRITE_RGB, 0);
    std::vector<Imf::Rgba> row(frame.size.width());
    file.setFrameBuffer(row.data(), 1, 0);

    const std::array light = lightOfSamples();
    FrameRows rows(frame);
    for (int y = 0; y < frame.size.height(); ++y) {
        const uint8_t *pixel = rows.pixels(y);
        for (Imf::Rgba &target : row) {
            const float alpha = pixel[3] / 255.0f;
            target = {light[pixel[0]] * alpha, light[pixel[1]] * alpha, light[pixel[2]] * alpha, alpha};
            pixel += 4;
        }
        file.writePixels();
        output.check(true);
    }
}

} // namespace

// Linear light, multiplied by alpha.
void encodeOpenEXR(const OutputPicture &picture, const EncoderOptions &, QIODevice &device)
{
    CallbackOutput output(device);
    writeEXRRows(picture, output);
    output.check(true);
}
