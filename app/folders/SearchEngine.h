#pragma once

#include "FileCost.h"

#include <QString>

class IVImage;

// Which images a list shows. The numbers are those of the search menu.
struct SearchEngine {
    enum Mode {
        All = 0,
        NameOrMetadata = 1,
        Name = 2,
        RatedFive = 3,
        Rated = 4,
        Flagged = 5,
        Unrated = 6,
        Metadata = 7,
        Modified = 8,
        Selected = 9, // the list itself knows those
        RatedTwoOrMore = 10,
        RatedThreeOrMore = 11,
        RatedFourOrMore = 12,
        WithLocation = 13,
    };

    Mode mode = All;
    // The whole text or any of its words, in any letter case.
    QString searchKey = {};
    Mode textMode = Name; // where that is sought when the mode itself looks for something else

    bool isFilterEnabled() const; // else every image is shown
    FileCost cost() const;
    // True when the image is to be hidden. May read the file, unless an estimate will do. The list knows
    // which images are selected.
    bool isImageFiltered(const IVImage &image, bool isEstimate = false) const;
    bool operator==(const SearchEngine &) const = default;

private:
    bool isTextMode() const { return mode == NameOrMetadata || mode == Name || mode == Metadata; }
    bool hasText(const IVImage &image, bool isEstimate) const;
    bool isChosen(const IVImage &image, bool isEstimate) const;
};
