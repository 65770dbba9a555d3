#pragma once

#include "IVDirectory.h"
#include "ImageOrder.h"
#include "SearchEngine.h"

// The images of folders, or a fixed list, sorted and filtered. Several lists may show one arrangement.
//
// A few images by name are in their places at once. All else is arranged on a worker, since it may read
// files; until that is done, the images stand as they did before.
class ImageArrangement : public QObject {
    Q_OBJECT
public:
    using DirectoryList = QList<std::shared_ptr<IVDirectory>>;

    ImageArrangement();
    ~ImageArrangement() override;

    void setDirectories(const DirectoryList &directories);
    const DirectoryList &directories() const { return m_directories; }
    void setImages(const ImageList &images);

    // What is shown, in display order.
    const ImageList &images() const { return m_visible; }
    // Images of the same file answer for each other. -1 when it is not shown.
    int indexOf(const std::shared_ptr<IVImage> &image) const;

    void setOrder(const SortOrder &order);
    const SortOrder &order() const { return m_order; }
    void moveImages(const ImageList &images, int index);
    // The chosen ones are shown when the filter asks for the selected images.
    void setFilter(const SearchEngine &filter, const ImageList &chosen);
    const SearchEngine &filter() const { return m_filter; }
    void rearrange(); // after ratings and the like have changed

Q_SIGNALS:
    // With what was shown before. A new filter hides images that nobody removed.
    void imagesChanged(const ImageList &added, const ImageList &updated, const ImageList &removed,
        const ImageList &before, bool isNewFilter);
    void orderChanged();
    void scanStateChanged();

private:
    struct Work;

    void follow(const std::shared_ptr<IVDirectory> &directory);
    void removeAll();
    void change(const ImageList &added, const ImageList &updated, const ImageList &removed);
    void startOver();
    void withdrawWork();
    void arrangeNext();
    std::shared_ptr<Work> nextWork();
    void giveNumbers(const ImageList &images);
    void place(Work &work);
    void show(const ImageList &updated = {}, bool isNewOrder = false);

    DirectoryList m_directories;
    QList<std::shared_ptr<IVDirectory::Scan>> m_scans;

    SortOrder m_order;
    SearchEngine m_filter;
    QSet<KXFSRef> m_chosen; // for the filter
    QHash<KXFSRef, double> m_numbers; // for the manual order and the random one

    QHash<std::shared_ptr<IVImage>, bool> m_images; // all; true for those that have a place or get one now
    PlacedImages m_placed; // in order
    ImageList m_visible;
    struct Position {
        int index = -1;
        int showing = 0; // the last that it was part of
    };
    QHash<KXFSRef, Position> m_positions; // of the visible ones
    int m_showing = 0;

    ImageList m_waiting; // for a place
    ImageList m_estimated; // in a place that may not be right
    QSet<std::shared_ptr<IVImage>> m_updated; // to be told once they are in place
    bool m_isNewOrder = false;
    std::shared_ptr<Work> m_work; // of the worker
};
