#pragma once

#include "KXColorTag.h"

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include <QRect>
#include <QStringList>
#include <QVariantMap>

class IVImageStandardFilters;

struct GeoLocation {
    double latitude = 0; // degrees
    double longitude = 0;
    bool operator==(const GeoLocation &other) const // as exactly as it is stored
    {
        return float(latitude) == float(other.latitude) && float(longitude) == float(other.longitude);
    }
};

// Everything that a user changes about a picture without touching its pixels. A value: undo keeps old ones,
// and whoever draws or saves takes a copy.
struct Edits {
    struct Frame {
        std::optional<int> orientation; // 1 to 8
        std::optional<QRect> crop; // image pixels, in stored orientation
        double angle = 0; // degrees, clockwise
        bool operator==(const Frame &) const = default;
    };
    static constexpr int AllFrames = -1;

    std::map<int, Frame> frames; // by index; AllFrames holds for every frame without an entry of its own
    std::shared_ptr<const IVImageStandardFilters> filters; // none: no adjustments
    QVariantMap iptc; // by key ("Exif.IPTC.Headline"); "UserComment" is the comment
    std::optional<GeoLocation> location; // set by the user; the picture may know another
    int rating = 0; // 0 to 5
    bool flagged = false;
    QStringList keywords;
    QList<KXColorTag> tags;

    // Its own entry completed by that for all frames. A crop comes with its angle.
    Frame frame(int index) const;
    // For frames that have no orientation yet: those of their file, from the first on. All others lie like
    // the first.
    void completeOrientations(const std::vector<int> &ownOfFrames);

    bool looksLike(const Edits &other) const; // frames and adjustments: the picture is drawn the same
    bool readsLike(const Edits &other) const; // all others
    bool operator==(const Edits &other) const { return looksLike(other) && readsLike(other); }
    bool isModified() const; // the picture looks or reads other than its file

    void discardEditingChanges() { frames.clear(), filters = nullptr; }
    void discardIPTCMetadata(); // texts and location

    // These edits, with everything that was changed between two others.
    Edits withChange(const Edits &before, const Edits &after) const;

    // Brings what was set into its proper form: ratings within bounds, keywords and tags without duplicates.
    void tidy();
};
