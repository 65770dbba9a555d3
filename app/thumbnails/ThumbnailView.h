#pragma once

#include "AnimatedThumbnails.h"
#include "IVObjectsController.h"
#include "ShownThumbnails.h"

#include <filesystem>
#include <functional>
#include <vector>

#include <QPointer>

class CommandMenu;
class QAbstractScrollArea;
class QDropEvent;
class QKeyEvent;
class QMenu;
class QMouseEvent;

// What all views of thumbnails have in common: they show the images of one list, and its selection is theirs.
class ThumbnailView {
public:
    virtual ~ThumbnailView() = default;
    ThumbnailView(const ThumbnailView &) = delete;
    ThumbnailView &operator=(const ThumbnailView &) = delete;

    // The view itself, for the window that shows it.
    QAbstractScrollArea *widget() const { return m_widget; }

    // None shows nothing.
    void setObjectsController(IVObjectsController *controller);
    IVObjectsController *objectsController() const { return m_controller; }

    virtual void setThumbnailSize(double size) = 0; // 0 to 100, as a slider says
    virtual void scrollImageToVisible(const std::shared_ptr<IVImage> &image) = 0;
    void scrollSelectedImagesToVisible();
    virtual void editName() = 0; // of the selected image
    virtual bool isSelectingByPointer() const = 0; // with a rubber band, or across rows
    void setAnimating(bool isAnimating); // the selected images
    bool canSetAnimating(bool isAnimating) const; // it would change one of them
    virtual void setDrawsGeoTag(bool) { } // a pin on images that have a place, where a view has badges

    // The window's part.
    std::function<ImageList()> takeImages; // the selected ones, when they are dragged
    std::function<void()> openImages; // the selected ones: after a double click or Return
    std::function<void(const std::vector<std::filesystem::path> &files, Qt::DropAction action)> dropFiles;
    // For the selected images; for the folder when there are none.
    std::function<void(CommandMenu &menu)> fillMenu;

protected:
    explicit ThumbnailView(QAbstractScrollArea *widget)
        : m_widget(widget)
    {
    }

    virtual void imagesChanged() = 0; // which there are, or their order
    virtual void selectionChanged() = 0;

    ImageList selectedImages() const;
    void showMenu(const QPoint &globalPosition);
    void open() const;
    // A double click opens what its first click has chosen, even when another image has come to stand there.
    bool opensClicked(const QMouseEvent &doubleClick);

    // The next image whose name starts with what the user types, letter by letter; -1 for none.
    int findName(const QKeyEvent &key);
    // Keys such as Space and "+" have a meaning of their own, but not within a name.
    bool typesName(const QKeyEvent &key) const;

    // All selected images, by one of them.
    void drag(const std::shared_ptr<IVImage> &pressed);
    void noteDraggedFiles(const QDropEvent &event); // when they enter
    bool isReordering(const QDropEvent &event) const; // else the view's own images can't be dropped on it
    // What becomes of files dropped here. Ignored without files that the window would take.
    Qt::DropAction fileAction(const QDropEvent &event) const;
    bool dropsFiles(QDropEvent &event) const; // false when they can't be taken

    ShownThumbnails m_thumbnails;
    AnimatedThumbnails m_animations; // of what the view names as visible
    std::weak_ptr<IVImage> m_clicked; // at the last press

private:
    QPixmap dragPicture(const std::shared_ptr<IVImage> &pressed);
    bool isTypingName(const QKeyEvent &key) const;
    void addAnimations(QMenu &menu);

    std::vector<std::filesystem::path> m_draggedFiles; // from elsewhere
    QString m_typed;
    quint64 m_lastTyped = 0; // milliseconds, as keys tell them
    QAbstractScrollArea *const m_widget;
    QPointer<IVObjectsController> m_controller;
};
