#pragma once

#include "IVEditingObject.h"
#include "RAOperationQueue.h"
#include "SharedObject.h"
#include "WeakMap.h"

#include <atomic>
#include <map>
#include <set>
#include <vector>

#include <QObject>
#include <QTimer>

// Hands out the edits of files and saves them: ratings, tags and texts at once, what changes the look every
// few seconds, and all that is left before it is destroyed. Made and destroyed on the main thread; all
// functions are safe to use from any thread.
class IVEditingManager : public QObject, public SharedObject<IVEditingManager> {
    Q_OBJECT
public:
    IVEditingManager();
    ~IVEditingManager() override;

    static IVEditingManager &defaultEditingManager() { return shared(); }

    std::shared_ptr<IVEditingObject> editingObjectForFSRef(const KXFSRef &ref);
    // To be told by whoever learns that a file's attributes changed. Reads them again in the background.
    void discardAttributesForPath(const std::filesystem::path &path);
    // To be told at once by whoever puts another picture, no new version, in the place of a file. Only the
    // edits that came with it count.
    void discardEdits(const KXFSRef &ref);

    bool hasChanges() const;
    // Waits until all is written. False when something could not be.
    bool saveChanges();
    void saveSoon();
    // Why the edits of a file could not be written last time. Empty when nothing went wrong.
    QString reasonForUnsaved(const KXFSRef &ref) const;

private:
    friend class IVEditingObject;
    friend class SaveHold;
    using ObjectPtr = std::shared_ptr<IVEditingObject>;
    using Failures = std::map<ObjectPtr, QString>; // and why

    static void tellFailures(const Failures &before, const Failures &now);
    void registerModifiedEditingObject(const ObjectPtr &object);
    void refresh(const KXFSRef &ref);
    ObjectPtr find(const KXFSRef &ref) const;
    std::vector<ObjectPtr> modifiedInside(const std::filesystem::path &item) const;

    mutable std::mutex m_mutex; // taken before those of the objects
    WeakMap<KXFSRef, IVEditingObject> m_objects;
    std::multiset<std::filesystem::path> m_held; // by a SaveHold
    std::set<ObjectPtr> m_modified; // until all is written
    Failures m_failures; // of the last save

    std::mutex m_saving; // held during a save
    std::atomic<bool> m_isSaveWaiting = false;

    QTimer m_timer;
    RAOperationQueue m_queue{1};
};
