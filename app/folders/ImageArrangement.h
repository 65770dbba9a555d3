#pragma once

#include "ArrangedImages.h"
#include "IVDirectory.h"

// The images of folders, or a fixed list, sorted and filtered. Several lists may show one arrangement.
//
// A short list by name is arranged at once. All else is a worker's, since it takes long or reads files; until
// that is done, the images stand as they did before.
class ImageArrangement : public QObject {
    Q_OBJECT
public:
    using DirectoryList = QList<std::shared_ptr<IVDirectory>>;

    ImageArrangement();
    ~ImageArrangement() override;

    void setDirectories(const DirectoryList &directories);
    const DirectoryList &directories() const { return m_directories; }
    void setImages(const ImageList &images);
    // Some images of another arrangement, in the order given. They change and go as they do there.
    void setPartOf(std::shared_ptr<ImageArrangement> whole, const ImageList &images);

    // What is shown, in display order.
    const ImageList &images() const { return m_arranged.visible(); }
    // Images of the same file answer for each other. -1 when it is not shown.
    int indexOf(const std::shared_ptr<IVImage> &image) const;

    void setOrder(SortOrder order);
    const SortOrder &order() const { return m_rules.order; }
    bool moveImages(const ImageList &images, int index); // false when they stand there already
    // The chosen ones are shown when the filter asks for the selected images.
    void setFilter(const SearchEngine &filter, const ImageList &chosen);
    const SearchEngine &filter() const { return m_rules.filter; }
    void rearrange(); // after ratings and the like have changed
    void startOver(); // the same, but a random order stays, and so do edited images that are in use
    // More images are to come: a folder is still being read, or what was read has no place yet.
    bool isFilling() const;
    // That, or the order or the filter has yet to decide about some images. scanStateChanged tells.
    bool isBusy() const { return isFilling() || m_worker || m_arranged.hasEstimates(); }

Q_SIGNALS:
    // With what was shown before. A new filter hides images that nobody removed.
    void imagesChanged(const ImageList &added, const ImageList &updated, const ImageList &removed,
        const ImageList &before, bool isNewFilter);
    void orderChanged(bool isNew); // else images have moved in it
    void scanStateChanged();

private:
    // What is still to be done to the images.
    struct Work {
        QList<ArrangedImages::Change> changes; // in their order
        bool isNewOrder = false;

        bool isEmpty() const { return changes.isEmpty() && !isNewOrder; }
    };

    void follow(const std::shared_ptr<IVDirectory> &directory);
    void removeAll();
    void change(const ImageList &added, const ImageList &updated, const ImageList &removed);
    void hideFailedImages();
    void noteEdits(const QSet<KXFSRef> &files);
    void filterEdited();
    void readPlaces(); // from the last time
    void setNumbers(const ImageList &images); // by their places in the list
    ImageList withHiddenImages(const ImageList &shown, const QSet<std::shared_ptr<IVImage>> &moved) const;
    void withdrawWork();
    void arrangeNext();
    bool isQuick() const;
    void finish(ArrangedImages::Step step);
    void take(ArrangedImages::Step step, bool isNewOrder);

    std::shared_ptr<ImageArrangement> m_whole;
    DirectoryList m_directories;
    QList<std::shared_ptr<IVDirectory::Scan>> m_scans;

    ArrangedImages::Rules m_rules;
    ArrangedImages m_arranged;
    Work m_waiting;
    Work m_running; // on the worker
    std::optional<std::stop_source> m_worker;
};
