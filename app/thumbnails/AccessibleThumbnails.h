#pragma once

#include "IVImage.h"

#include <map>
#include <memory>

#include <QAccessibleWidget>

class IconThumbnailView;

// What a screen reader finds in a view of thumbnails: a list with a child for each picture, which has the
// picture's name, its rating and its state. Children are made as they are asked for.
class AccessibleThumbnails : public QAccessibleWidget {
public:
    // Of pictures that are selected together, the last ones. Nobody listens to more names.
    static constexpr qsizetype mostTold = 20;

    explicit AccessibleThumbnails(IconThumbnailView &view);
    ~AccessibleThumbnails() override;

    // The view tells what has changed. While nobody listens, that costs nothing.
    static void imagesChanged(IconThumbnailView &view);
    static void selectionChanged(IconThumbnailView &view); // or the view has got the focus
    static void ratingChanged(IconThumbnailView &view, const std::shared_ptr<IVImage> &image);

    int childCount() const override;
    QAccessibleInterface *child(int index) const override;
    int indexOfChild(const QAccessibleInterface *child) const override;
    QAccessibleInterface *childAt(int x, int y) const override;
    QAccessibleInterface *focusChild() const override;

private:
    class Thumbnail;

    IconThumbnailView &m_view;
    ImageList m_selected; // when it was told last
    mutable std::map<std::shared_ptr<IVImage>, QAccessible::Id> m_children;
};
