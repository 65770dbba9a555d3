/*
 * Loads pictures through the system's decoder when they aren't PDF or PostScript documents.
 * Metadata is read once for the whole file, then each frame is decoded, created and written in
 * turn. The sample type of a picture chooses the instance of writeRows that hands its pixels to
 * the writer.
 */
#include "CGImageSource.h"

#include "ImageContainer.h"
#include "ImageSourceFactory.h"

namespace KXImageIO {

bool CGImageSource::checkImageFormat(const Probe &probe)
{
    return !probe.startsWith("%PDF-") && !probe.startsWith("%!PS-Adobe-");
}

void CGImageSource::loadImageData()
{
    const auto source = SystemImageSource::open(stream());
    if (!source)
        throw std::runtime_error("Image format not supported");
    readMetadata(source->blocks());

    container().expectFrames(size_t(source->count()));
    ImageLoadFlags wanted = flags();
    for (int i = 0; i < source->count(); ++i) {
        checkAborting();
        const auto picture = source->picture(i, wanted, stopToken());
        if (picture.size.isEmpty())
            throw EndOfData("The picture has no pixels");
        createFrame({.fullSize = picture.fullSize, .imageSize = picture.size, .format = picture.format});
        setUTI(source->type());
        writePicture(picture);
        // If a scaled picture is wanted, the frames after the first are asked for with headerOnly
        // set.
        wanted.headerOnly = wanted.scaled; // the first frame was enough
    }
}

void CGImageSource::readMetadata(const SystemImageSource::Blocks &blocks)
{
    if (!blocks.exif.empty())
        metadata().readExifProfile(blocks.exif);
    if (!blocks.iptc.empty())
        metadata().readIPTCProfile(blocks.iptc);
    if (!blocks.xmp.empty())
        metadata().readXMPPacket(blocks.xmp);
    if (blocks.upright)
        setUpright();
    // Leaves marks in the metadata about what the decoder found or left out.
    const auto note = [&](uint16_t tag) { metadata().addTag(Metadata::ImageIO, Tag::buildTag16(tag, 1)); };
    if (blocks.hasLayers)
        note(Metadata::Layers);
    if (blocks.onlyPreview) {
        note(Metadata::DetailLeftOut);
        note(Metadata::OnlyPreview);
    }
}

void CGImageSource::writePicture(const SystemImageSource::Picture &picture)
{
    switch (picture.format.type) {
    case BitmapType::UInt8:
        return writeRows<uint8_t>(picture);
    case BitmapType::UInt16:
        return writeRows<uint16_t>(picture);
    case BitmapType::Float:
        return writeRows<float>(picture);
    default:
        throw std::logic_error("The system's decoder delivers samples of an unknown type");
    }
}

template <typename T> void CGImageSource::writeRows(const SystemImageSource::Picture &picture)
{
    const size_t rowBytes = size_t(picture.size.width) * picture.format.planes * sizeof(T);
    const std::span<const uint8_t> pixels = picture.shared ? picture.shared->room() : picture.pixels;
    // Only whole rows count: 2500 bytes at 1000 a row give two. These are written before EndOfData
    // tells that the picture is cut, so what arrived is kept.
    const int rows = int(pixels.size() / rowBytes);
    writer().writeLines(reinterpret_cast<const T *>(pixels.data()), rowBytes, rows);
    if (rows < picture.size.height)
        throw EndOfData();
}

} // namespace KXImageIO
