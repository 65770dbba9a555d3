#include "AccessibleThumbnails.h"

#include "IconThumbnailView.h"
#include "text.h"

#include <algorithm>
#include <utility>

#include <QScrollBar>
#include <QWindow>

class AccessibleThumbnails::Thumbnail : public QAccessibleInterface {
public:
    Thumbnail(IconThumbnailView &view, std::shared_ptr<IVImage> image)
        : m_view(view)
        , m_image(std::move(image))
    {
    }

    int index() const
    {
        return m_view.objectsController() ? m_view.objectsController()->indexOfImage(m_image) : -1;
    }

    bool isValid() const override { return index() >= 0; }
    QObject *object() const override { return nullptr; }
    QWindow *window() const override { return m_view.window()->windowHandle(); }
    QAccessibleInterface *parent() const override { return QAccessible::queryAccessibleInterface(&m_view); }
    QAccessibleInterface *child(int) const override { return nullptr; }
    QAccessibleInterface *childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface *) const override { return -1; }
    QAccessible::Role role() const override { return QAccessible::ListItem; }
    void setText(QAccessible::Text, const QString &) override { }

    QString text(QAccessible::Text kind) const override
    {
        if (kind == QAccessible::Name)
            return ThumbnailCell::displayName(m_image->name());
        return kind == QAccessible::Description ? m_view.ratingText(m_image) : QString();
    }

    QRect rect() const override
    {
        const QRect cell = m_view.frameOfCell(index());
        return {m_view.viewport()->mapToGlobal(cell.topLeft()), cell.size()};
    }

    QAccessible::State state() const override
    {
        const IVObjectsController *list = m_view.objectsController();
        QAccessible::State state;
        state.selectable = state.focusable = true;
        state.selected = list && list->isImageSelected(m_image);
        state.focused = list && m_view.hasFocus() && list->selectedImage() == m_image;
        state.offscreen = !m_view.viewport()->rect().intersects(m_view.frameOfCell(index()));
        return state;
    }

private:
    IconThumbnailView &m_view;
    const std::shared_ptr<IVImage> m_image;
};

AccessibleThumbnails::AccessibleThumbnails(IconThumbnailView &view)
    : QAccessibleWidget(&view, QAccessible::List)
    , m_view(view)
{
}

AccessibleThumbnails::~AccessibleThumbnails()
{
    for (const auto &[image, id] : m_children)
        QAccessible::deleteAccessibleInterface(id);
}

void AccessibleThumbnails::imagesChanged(IconThumbnailView &view)
{
    if (!QAccessible::isActive())
        return;
    auto *list = dynamic_cast<AccessibleThumbnails *>(QAccessible::queryAccessibleInterface(&view));
    if (!list)
        return;
    std::erase_if(list->m_children, [](const auto &child) {
        const bool isGone = !QAccessible::accessibleInterface(child.second)->isValid();
        if (isGone)
            QAccessible::deleteAccessibleInterface(child.second);
        return isGone;
    });
}

void AccessibleThumbnails::selectionChanged(IconThumbnailView &view)
{
    if (!QAccessible::isActive())
        return;
    auto *thumbnails = dynamic_cast<AccessibleThumbnails *>(QAccessible::queryAccessibleInterface(&view));
    const IVObjectsController *list = view.objectsController();
    if (!thumbnails || !list)
        return;
    const ImageList before = std::exchange(thumbnails->m_selected, list->selectedImages());
    const ImageList &now = thumbnails->m_selected;
    const auto tell = [&](QAccessible::Event what, const std::shared_ptr<IVImage> &image) {
        QAccessibleEvent event(&view, what);
        event.setChild(list->indexOfImage(image));
        if (event.child() >= 0)
            QAccessible::updateAccessibility(&event);
    };
    for (const auto &image : before.last(std::min(before.size(), mostTold))) {
        if (!list->isImageSelected(image))
            tell(QAccessible::SelectionRemove, image);
    }
    for (const auto &image : now.last(std::min(now.size(), mostTold))) {
        if (!before.contains(image))
            tell(QAccessible::SelectionAdd, image);
    }
    if (view.hasFocus() && list->selectedImage())
        tell(QAccessible::Focus, list->selectedImage());
}

// Of the picture that the user is at: all others are read when the user comes to them.
void AccessibleThumbnails::ratingChanged(IconThumbnailView &view, const std::shared_ptr<IVImage> &image)
{
    if (!QAccessible::isActive() || !view.objectsController()
        || view.objectsController()->selectedImage() != image)
        return;
    QAccessibleEvent change(&view, QAccessible::DescriptionChanged);
    change.setChild(view.objectsController()->indexOfImage(image));
    QAccessible::updateAccessibility(&change);
}

int AccessibleThumbnails::childCount() const
{
    return m_view.objectsController() ? m_view.objectsController()->numberOfVisibleImages() : 0;
}

QAccessibleInterface *AccessibleThumbnails::child(int index) const
{
    if (index < 0 || index >= childCount())
        return nullptr;
    const std::shared_ptr<IVImage> image = m_view.objectsController()->imageAtIndex(index);
    const auto [found, isNew] = m_children.try_emplace(image, 0);
    if (isNew)
        found->second = QAccessible::registerAccessibleInterface(new Thumbnail(m_view, image));
    return QAccessible::accessibleInterface(found->second);
}

int AccessibleThumbnails::indexOfChild(const QAccessibleInterface *child) const
{
    const auto *thumbnail = dynamic_cast<const Thumbnail *>(child);
    return thumbnail ? thumbnail->index() : -1;
}

QAccessibleInterface *AccessibleThumbnails::childAt(int x, int y) const
{
    const QPoint offset(m_view.horizontalScrollBar()->value(), m_view.verticalScrollBar()->value());
    return child(m_view.iconLayout().indexAtPoint(m_view.viewport()->mapFromGlobal(QPoint(x, y)) + offset));
}

QAccessibleInterface *AccessibleThumbnails::focusChild() const
{
    const IVObjectsController *list = m_view.hasFocus() ? m_view.objectsController() : nullptr;
    return list ? child(list->indexOfImage(list->selectedImage())) : nullptr;
}
