/*
 * Declares a table that is both a Qt item view and a ThumbnailView, so one object receives Qt's
 * events as well as the calls that come through the ThumbnailView interface. Pointer, key, drag
 * and paint events enter by the protected overrides; size, scrolling and renaming are asked for by
 * the public ones. The row an image would be dropped before and the scale of the columns are kept
 * as members between these calls.
 */
#pragma once

#include "ThumbnailView.h"

#include <QTableView>

class ImageTableModel;

// Images as rows of a table, with a small thumbnail each and columns of facts.
class ListThumbnailView : public QTableView, public ThumbnailView {
    Q_OBJECT
public:
    explicit ListThumbnailView(QWidget *parent = nullptr);

    void setThumbnailSize(double size) override;
    void scrollImageToVisible(const std::shared_ptr<IVImage> &image) override;
    void editName() override;
    // Asks Qt's own state, so it is true just while a drag with the pointer extends the selection,
    // and not while images are being dragged.
    bool isSelectingByPointer() const override { return state() == DragSelectingState; }

protected:
    void imagesChanged() override;
    QItemSelection selectedRows() const;
    // Comes from ThumbnailView, while the overload with two selections is Qt's slot. Both are
    // declared here since a declaration in a class hides inherited functions of the same name.
    void selectionChanged() override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;

    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;
    void changeEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void startDrag(Qt::DropActions actions) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    void selectRowAlone(int row);
    void setUpHeader();
    void themeChanged();
    void updateRowHeight();
    void fitColumns();
    void arrangeColumns();
    void storeColumns() const;
    void sortBy(int column, Qt::SortOrder order);
    void showOrder();
    void updateVisibleImages();
    void updatePicture(const std::shared_ptr<IVImage> &image);
    QIcon pictureOf(const std::shared_ptr<IVImage> &image);
    int nameColumn() const; // -1 when none is shown
    int rowForInsertionAt(const QPoint &position) const;

    // The pointer is const, so it is set as the view is constructed and stays the same for the
    // view's life.
    ImageTableModel *const m_model;
    double m_thumbnailSize = 50;
    double m_columnScale = 0;
    bool m_isFollowing = false; // the list's selection, order or columns
    int m_insertion = -1; // the row before which dragged images would go
};
