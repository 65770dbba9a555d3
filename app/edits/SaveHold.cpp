#include "SaveHold.h"

#include <memory>
#include <set>

#include "IVEditingManager.h"
#include "fileContents.h"
#include "isInside.h"

namespace fs = std::filesystem;

SaveHold::SaveHold(const fs::path &item)
    : m_item(item)
{
    IVEditingManager &manager = IVEditingManager::defaultEditingManager();
    saveWhatWaits(item);
    {
        std::lock_guard lock(manager.m_mutex);
        manager.m_held.insert(item);
    }
    for (const auto &object : manager.modifiedInside(item))
        std::lock_guard endOfRunningSave(object->m_fileMutex);
}

SaveHold::~SaveHold()
{
    IVEditingManager &manager = IVEditingManager::defaultEditingManager();
    std::set<std::shared_ptr<IVEditingObject>> changed;
    {
        std::lock_guard lock(manager.m_mutex);
        // A silent disk may have kept this until another manager works, as between two tests.
        if (const auto held = manager.m_held.find(m_item); held != manager.m_held.end())
            manager.m_held.erase(held);
        changed.swap(manager.m_changedWhileHeld);
    }
    for (const auto &object : changed)
        manager.refreshSoon(object->fsRef());
    if (manager.hasChanges())
        manager.saveSoon();
}

void SaveHold::saveWhatWaits(const fs::path &item)
{
    for (const auto &object : IVEditingManager::defaultEditingManager().modifiedInside(item)) {
        try {
            object->save();
        } catch (const fs::filesystem_error &) {
            // The edits stay in memory and follow the file. The manager tries again, and tells.
        }
    }
}

void SaveHold::completeCopy(const fs::path &item, const fs::path &copy)
{
    for (const auto &object : IVEditingManager::defaultEditingManager().incompleteInside(item)) {
        const fs::path inside = object->fsRef().path().lexically_relative(item);
        const fs::path file = inside == "." ? copy : copy / inside;
        if (isInside(file.lexically_normal(), copy) && isRegularFile(file)) // a link leads out of the copy
            object->completeCopy(file);
    }
}

bool SaveHold::holds(const fs::path &file)
{
    const IVEditingManager &manager = IVEditingManager::defaultEditingManager();
    std::lock_guard lock(manager.m_mutex);
    return manager.isHeld(file);
}
