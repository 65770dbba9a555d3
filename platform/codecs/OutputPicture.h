#pragma once

#include <functional>
#include <optional>
#include <stop_token>
#include <vector>

#include <QByteArray>
#include <QImage>

// A picture on its way into a file. Encoders ask for its rows band by band, so it is never in memory as a
// whole unless its format needs that.
struct OutputPicture {
    struct Frame {
        QSize size = {}; // pixels, as stored
        // A band of rows as Format_RGBA8888 or Format_RGBX8888. It may be asked for again, and throws what
        // ends the writing.
        std::function<QImage(int top, int count)> rows = {};
        int orientation = 1;
        QSize resolution = {72, 72}; // dots an inch
        double delay = 0; // seconds, in an animation
    };

    std::vector<Frame> frames = {};
    bool hasAlpha = false; // else every pixel is opaque

    // Formats leave out what they have no place for. Any may be empty.
    QByteArray profile = {};
    QByteArray exif = {}; // from its TIFF header on
    QByteArray iptc = {};
    QByteArray photoshop = {}; // its other resources
    QByteArray xmp = {};
    QByteArray texts = {}; // chunks of the PNG that this one replaces, before its pixels
    QByteArray textsBehind = {};
    QByteArray comment = {}; // of a JPEG
    QByteArray movie = {}; // of the moment, behind a JPEG

    // Of the JPEG that this one replaces: pixels that share one colour. For others their quality decides.
    std::optional<QSize> colorBlock = {};

    std::stop_token stop = {}; // ends the wait for memory
};

// What the user may choose about the making of a file.
struct EncoderOptions {
    enum class Compression { None = 1, LZW = 5, PackBits = 32773 }; // as TIFF numbers them

    double quality = 0.8; // from 0 to 1, where something is lost
    bool isInterlaced = false; // PNG
    Compression compression = Compression::LZW;
};
