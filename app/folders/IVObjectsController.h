#pragma once

#include "IVDirectory.h"
#include "ImageManager.h"

#include <optional>

#include <QObject>

class SearchEngine;

enum class SortKey { Name, FileDate, ExifDate, Size, Type, Rating, PixelSize, Manual, Shuffle };

struct SortOrder {
    SortKey key = SortKey::Name;
    bool ascending = true;
    bool operator==(const SortOrder &) const = default;
};

// The list of images behind every browser, viewer, slideshow and job: sorted, filtered, with a selection that
// never holds an image that nobody chose. Main thread only.
class IVObjectsController : public QObject {
    Q_OBJECT
public:
    explicit IVObjectsController(QObject *parent = nullptr);
    ~IVObjectsController() override;

    // What is listed: the images of folders, which stay true to the disk, or a fixed list.
    void setDirectories(const QList<std::shared_ptr<IVDirectory>> &directories);
    const QList<std::shared_ptr<IVDirectory>> &directories() const;
    void setImages(const ImageList &images);
    // A list of its own that follows this one's images, order and filter (a viewer opened from a browser).
    IVObjectsController *createChild(QObject *parent);

    // The visible images in display order.
    const ImageList &allImages() const;
    int numberOfVisibleImages() const;
    std::shared_ptr<IVImage> imageAtIndex(int index) const;
    int indexOfImage(const std::shared_ptr<IVImage> &image) const; // -1 when it is not visible

    void setSortOrder(const SortOrder &order);
    const SortOrder &sortOrder() const;
    void moveImages(const ImageList &images, int index); // makes the order manual
    void setSearchEngine(std::shared_ptr<const SearchEngine> engine);

    // Selection. The selected image is the one chosen last.
    const ImageList &selectedImages() const; // in the order chosen
    std::shared_ptr<IVImage> selectedImage() const;
    bool isImageSelected(const std::shared_ptr<IVImage> &image) const;
    void selectImages(const ImageList &images, bool clearSelection = true);
    void deselectImages(const ImageList &images);
    void extendSelectionToImage(const std::shared_ptr<IVImage> &image);
    void selectAll();
    void clearSelection();

    // Navigation. The current image is the one that a viewer shows; its neighbours are loaded ahead.
    std::shared_ptr<IVImage> currentImage() const;
    void setCurrentImage(const std::shared_ptr<IVImage> &image);
    std::shared_ptr<IVImage> neighbourOf(
        const std::shared_ptr<IVImage> &image, int steps) const; // none past an end
    void setLoop(bool loop);
    bool isLoop() const;

Q_SIGNALS:
    void imagesChanged(const ImageList &added, const ImageList &updated, const ImageList &removed);
    void orderChanged(); // after a new order or filter
    void selectionDidChange();
    void currentImageChanged();
    void scanStateChanged(); // of one of the folders
};
