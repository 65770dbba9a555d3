#include "ImagesInUse.h"

#include "IVObjectsController.h"
#include "isGone.h"

#include <algorithm>

void ImagesInUse::addList(const IVObjectsController &list)
{
    m_lists.append(&list);
    connect(&list, &IVObjectsController::imagesInUseChanged, this, &ImagesInUse::changed);
}

void ImagesInUse::removeList(const IVObjectsController &list)
{
    m_lists.removeOne(&list);
    disconnect(&list);
    Q_EMIT changed();
}

bool ImagesInUse::contains(const KXFSRef &file) const
{
    return std::ranges::any_of(m_lists, [&](const auto *list) { return list->isInUse(file); });
}

std::set<std::string> ImagesInUse::paths() const
{
    std::set<std::string> paths;
    for (const IVObjectsController *list : m_lists) {
        for (const auto &image : list->imagesInUse()) {
            if (!isGone(*image))
                paths.insert(image->path());
        }
    }
    return paths;
}
