#pragma once

#include "FileCrew.h"
#include "IVImage.h"
#include "ImageOrder.h"
#include "SearchEngine.h"

#include <stop_token>

#include <QSet>

// Images in their places, at one moment. A value that is cheap to copy and never changes, so that a worker
// can make the next one while windows show this one.
class ArrangedImages {
public:
    struct Rules {
        SortOrder order;
        SearchEngine filter;
        QSet<KXFSRef> chosen; // what the filter shows when it asks for the selected images
        QSet<KXFSRef> hidden;
        QSet<KXFSRef> edited; // while people use them: they stay, whatever the filter says by now
        QHash<KXFSRef, double> numbers; // for the manual order and the random one
        QHash<QByteArray, double> places; // numbers of the manual order from the last time, by path
        double last = 1e9; // the manual order's number for new images. Those that share it go by name

        FileCost cost() const { return std::max(order.cost(), filter.cost()); }
    };
    struct Change {
        ImageList added = {};
        ImageList updated = {};
        ImageList removed = {};
        QSet<KXFSRef> edited = {}; // only the filter looks at these again: they keep their places
    };
    struct Step;

    // What is shown, in display order.
    const ImageList &visible() const { return m_visible; }
    int indexOf(const KXFSRef &file) const { return m_indexes.value(file, -1); }
    ImageList all() const; // in order, shown or not
    qsizetype size() const { return m_placed.size(); }
    // Where the rules need metadata, images whose facts nobody has read yet get a place by what is known.
    bool hasEstimates() const { return m_hasEstimates; }

    // These read files as the rules need it. Their steps are of no use once they were stopped.
    Step changed(const QList<Change> &changes, bool isNewOrder, Rules rules, FileCrew &crew,
        const std::stop_token &stop) const;
    // With the estimates less that can be read in a moment.
    Step refined(const Rules &rules, FileCrew &crew, const std::stop_token &stop) const;

private:
    using ImageSet = QSet<std::shared_ptr<IVImage>>;

    PlacedImages without(const ImageSet &leaving) const;
    Step merged(PlacedImages staying, const PlacedImages &coming, const Rules &rules,
        const QSet<KXFSRef> &edited = {}) const;
    void show(const Rules &rules, const ArrangedImages &before);
    ImageList missingIn(const ArrangedImages &other) const;

    PlacedImages m_placed; // in order
    bool m_hasEstimates = false;
    ImageList m_visible;
    QHash<KXFSRef, int> m_indexes; // of the visible ones
};

// From one arrangement to the next.
struct ArrangedImages::Step {
    ArrangedImages images;
    Change shown = {}; // what windows see of it
    bool isShuffled = false; // the same images are shown in other places
    QHash<KXFSRef, double> numbers = {}; // those of the rules, and one for each new image
};
