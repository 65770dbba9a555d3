#include "arrangeImages.h"

#include <utility>

#include <QPointer>
#include <QUndoCommand>

#include "IVDirectoryRoot.h"
#include "IVObjectsController.h"
#include "IVUndoManager.h"
#include "ImageSorting.h"
#include "fileCommands.h"
#include "text.h"

namespace {

using Arrange = std::function<void()>;

class ArrangingStep : public QUndoCommand {
public:
    ArrangingStep(Arrange before, Arrange after)
        : QUndoCommand(::text("Arrange"))
        , m_before(std::move(before))
        , m_after(std::move(after))
    {
    }

    void undo() override { m_before(); }
    void redo() override
    {
        if (!std::exchange(m_isNew, false))
            m_after();
    }

private:
    const Arrange m_before;
    const Arrange m_after;
    bool m_isNew = true;
};

// All lists of the folders show it, and this one may be gone by then.
Arrange arrangementOfFolders(IVObjectsController &list)
{
    IVDirectoryRoot &root = IVDirectoryRoot::sharedRoot();
    const auto folders = list.directories();
    const SortOrder order = list.sortOrder();
    const QByteArray stored = root.manualOrders().stored(pathsOf(folders));
    if (order.key == SortKey::Manual && stored.isEmpty()) // nobody has moved any yet
        return [=, &root, shown = fileCommands::pathsOf(list.allImages())] {
            root.setManualOrder(pathsOf(folders), shown);
        };
    return [=, &root, target = QPointer(&list)] {
        root.restoreManualOrder(pathsOf(folders), stored);
        if (target)
            target->setSortOrder(order); // which may be one that only this list has
        else
            ImageSorting::sharedPrefs().setSortOrder(order);
    };
}

} // namespace

void arrangeImages(IVObjectsController &list, const ImageList &images, int index)
{
    const bool hasFolders = !list.directories().isEmpty();
    const QPointer target(&list);
    const auto move = [target](const ImageList &images, int index) {
        if (target)
            target->moveImages(images, index);
    };
    const Arrange before =
        hasFolders ? arrangementOfFolders(list) : [=, all = list.allImages()] { move(all, 0); };
    if (!list.moveImages(images, index))
        return;
    const Arrange after = hasFolders ? arrangementOfFolders(list) : [=] { move(images, index); };
    IVUndoManager::sharedUndoManager().push(std::make_unique<ArrangingStep>(before, after));
}
