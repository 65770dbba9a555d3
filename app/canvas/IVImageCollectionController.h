#pragma once

#include "CanvasBackground.h"
#include "CanvasTools.h"
#include "IVImage.h"
#include "KXViewController.h"
#include "ZoomController.h"

class ImageCell;

// Shows several images side by side, all at the same zoom and with the same tool. As many as find room are
// loaded, the selected one always among them.
class IVImageCollectionController : public KXViewController {
    Q_OBJECT
public:
    explicit IVImageCollectionController(QWidget *parent = nullptr);

    // What stays keeps its order and its memory; new ones follow. Nothing loads while the pane is hidden.
    void setImages(const ImageList &images);
    // The one that commands and the inspector mean.
    void selectImage(const std::shared_ptr<IVImage> &image);
    const std::shared_ptr<IVImage> &selectedImage() const { return m_selected; }

    ZoomController &zoomController() { return m_zoom; }
    void zoomBy(int steps, QPointF point); // a point of the screen
    // Moves the selected image; answers whether the key, pressed or released, was meant for that.
    bool keyScroll(const QKeyEvent &event);

    CanvasTools &tools() { return m_tools; }

Q_SIGNALS:
    void didSelectImage(const std::shared_ptr<IVImage> &image); // by a click

private:
    ImageList shownImages(int count) const;
    void arrange();
    ImageCell *makeCell();
    ImageCell *cellOf(const std::shared_ptr<IVImage> &image) const;
    ImageCell *cellAt(QPoint point) const;
    void selectionChanged();

    void resizeEvent(QResizeEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

    ZoomController m_zoom;
    CanvasTools m_tools;
    CanvasBackground m_background{*this};
    ImageList m_images;
    std::shared_ptr<IVImage> m_selected;
    QList<ImageCell *> m_cells; // row by row
};
