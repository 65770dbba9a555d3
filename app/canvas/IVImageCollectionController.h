#pragma once

#include "ImageManager.h"
#include "KXViewController.h"
#include "ZoomController.h"

#include <vector>

class ImageViewCanvas;

// Shows several images side by side, all at the same zoom. As many as find room are loaded, the image chosen
// last always among them.
class IVImageCollectionController : public KXViewController {
    Q_OBJECT
public:
    explicit IVImageCollectionController(QWidget *parent = nullptr);

    // What stays keeps its place on screen and in memory. Nothing loads while the pane is hidden.
    void setImages(const ImageList &images);
    // The one that commands and the inspector mean.
    void selectImage(const std::shared_ptr<IVImage> &image);
    const std::shared_ptr<IVImage> &selectedImage() const { return m_selected; }

    ZoomController &zoomController() { return m_zoom; }
    void zoomBy(int steps, QPointF point); // a point of the screen

Q_SIGNALS:
    void didSelectImage(const std::shared_ptr<IVImage> &image); // by a click

private:
    struct Cell {
        std::shared_ptr<IVImage> image;
        ImageManager::RequestPtr request = nullptr;
        ImageViewCanvas *canvas = nullptr;
    };

    ImageList shownImages(int count) const;
    void arrange();
    static Cell takeCell(std::vector<Cell> &cells, const std::shared_ptr<IVImage> &image);
    void fillCell(std::vector<Cell> &others, Cell &cell);
    void showWhatArrived(const std::shared_ptr<IVImage> &image);
    const Cell *cellOf(const std::shared_ptr<IVImage> &image) const;

    void resizeEvent(QResizeEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

    ZoomController m_zoom;
    ImageList m_images;
    std::shared_ptr<IVImage> m_selected;
    std::vector<Cell> m_cells;
};
