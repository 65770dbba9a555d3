#pragma once

#include "OutputPicture.h"

#include <string_view>

class QIODevice;

// Makes files of one format. Any thread may use it, and several at once. All functions throw std::exception.
struct SystemImageDestination {
    enum class Frames { One, Pages, Animation }; // those of an animation share size and orientation
    enum Ability { Alpha = 1, Profile = 2, Metadata = 4, Orientation = 8 };
    using Encoder = void (*)(const OutputPicture &, const EncoderOptions &, QIODevice &);

    // Types are named like "public.jpeg".
    static const SystemImageDestination &ofType(std::string_view type);
    // Some encoders are parts of the system that may be missing.
    static bool isAvailable(std::string_view type);

    bool holds(Ability ability) const { return abilities & ability; }

    // Into an open file that is empty, and may be read too: encoders go back.
    void write(const OutputPicture &, const EncoderOptions &, int file) const;
    QByteArray encode(const OutputPicture &, const EncoderOptions &) const;
    // For pixels that are in memory already.
    QByteArray encode(const QImage &image, const EncoderOptions & = {}) const;

    std::string_view type;
    Encoder encoder;
    int largestSide; // pixels
    int abilities = 0;
    Frames frames = Frames::One;
};
