#pragma once

#include "ThumbnailCell.h"
#include "ThumbnailView.h"

#include <QListView>

class ImageTableModel;

// Thumbnails as slides that flow in rows, with the toolkit's own layout, selection and keys. No view mode of
// the browser uses it: IconThumbnailView can do more.
class CollectionIconThumbnailView : public QListView, public ThumbnailView {
public:
    explicit CollectionIconThumbnailView(QWidget *parent = nullptr);

    void setCellSize(QSize size);
    void setThumbnailSize(double size) override;
    void scrollImageToVisible(const std::shared_ptr<IVImage> &image) override;
    void editName() override { }
    bool isSelectingByPointer() const override { return state() == DragSelectingState; }

private:
    class Slide;

    void imagesChanged() override;
    void selectionChanged() override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;
    void paintEvent(QPaintEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

    void themeChanged();
    void drawSlide(QPainter &painter, const QRect &frame, int row);

    ImageTableModel *const m_model;
    ThumbnailCell m_cell;
    QSize m_cellSize;
    ImageList m_wanted;
    bool m_isFollowing = false; // the list's selection
};
