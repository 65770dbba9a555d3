#include "IVEditingManager.h"

#include <chrono>

#include "AppleDouble.h"
#include "ImageNews.h"
#include "failureReason.h"
#include "freeNames.h"
#include "isInside.h"
#include "onMainThread.h"

namespace fs = std::filesystem;

namespace {

constexpr std::chrono::seconds saveInterval{5};

// Somebody deleted the file, so that nothing is lost with its edits.
bool isDeleted(const fs::path &file)
{
    return !FileIdentity::of(file) && FileIdentity::of(file.parent_path());
}

// Where the file system keeps no attributes, other programs move a file without them.
void fetchLeftBehind(const fs::path &from, const fs::path &to)
{
    const fs::path attributes = AppleDouble::pathFor(from);
    if (isTaken(attributes) && !isTaken(from) && isTaken(to))
        renameToFree(attributes, AppleDouble::pathFor(to));
}

} // namespace

IVEditingManager::IVEditingManager()
{
    connect(&m_timer, &QTimer::timeout, this, [this] {
        if (hasChanges())
            saveSoon();
    });
    connect(&FileReferenceNews::shared(), &FileReferenceNews::replaced, this, [this](const KXFSRef &ref) {
        m_queue.addOperation([this, ref](std::stop_token) {
            refresh(ref);
            saveChanges(); // the new version may lack them all
        });
    });
    connect(&FileReferenceNews::shared(), &FileReferenceNews::moved, this,
        [this](const fs::path &from, const fs::path &to) {
            m_queue.addOperation([=, this](std::stop_token) {
                fetchLeftBehind(from, to);
                refresh(KXFSRef::fsRefForPath(to));
            });
        });
    m_timer.start(saveInterval);
}

IVEditingManager::~IVEditingManager()
{
    m_queue.waitUntilDone();
    saveChanges();
}

IVEditingManager::ObjectPtr IVEditingManager::editingObjectForFSRef(const KXFSRef &ref)
{
    std::lock_guard lock(m_mutex);
    ObjectPtr object = m_objects.find(ref);
    if (!object) {
        object = std::make_shared<IVEditingObject>(ref);
        m_objects.insert(ref, object);
    }
    return object;
}

void IVEditingManager::discardAttributesForPath(const fs::path &path)
{
    m_queue.addOperation([this, path](std::stop_token) {
        if (const KXFSRef ref = KXFSRef::fsRefForPath(path))
            refresh(ref);
    });
}

void IVEditingManager::discardEdits(const KXFSRef &ref)
{
    if (const ObjectPtr object = find(ref))
        object->readAnew();
}

void IVEditingManager::refresh(const KXFSRef &ref)
{
    if (const ObjectPtr object = find(ref))
        object->refresh();
}

IVEditingManager::ObjectPtr IVEditingManager::find(const KXFSRef &ref) const
{
    std::lock_guard lock(m_mutex);
    return m_objects.find(ref);
}

void IVEditingManager::registerModifiedEditingObject(const ObjectPtr &object)
{
    std::lock_guard lock(m_mutex);
    m_modified.insert(object);
}

std::vector<IVEditingManager::ObjectPtr> IVEditingManager::modifiedInside(const fs::path &item) const
{
    std::unique_lock lock(m_mutex);
    std::vector objects(m_modified.begin(), m_modified.end());
    lock.unlock();
    std::erase_if(objects, [&](const ObjectPtr &object) { return !isInside(object->fsRef().path(), item); });
    return objects;
}

bool IVEditingManager::hasChanges() const
{
    std::lock_guard lock(m_mutex);
    return !m_modified.empty();
}

void IVEditingManager::saveSoon()
{
    if (!m_isSaveWaiting.exchange(true))
        m_queue.addOperation([this](std::stop_token) { saveChanges(); });
}

bool IVEditingManager::saveChanges()
{
    std::lock_guard saving(m_saving);
    m_isSaveWaiting = false;
    std::unique_lock lock(m_mutex);
    const std::set<ObjectPtr> modified = m_modified;
    lock.unlock();

    Failures failures;
    for (const ObjectPtr &object : modified) {
        try {
            object->save();
        } catch (const std::exception &error) {
            if (!isDeleted(object->fsRef().path()))
                failures[object] = failureReason(error);
        }
    }

    lock.lock();
    std::erase_if(m_modified, [](const ObjectPtr &object) { return !object->hasChanges(); });
    const Failures before = std::exchange(m_failures, failures);
    lock.unlock();
    tellFailures(before, failures);
    return failures.empty();
}

void IVEditingManager::tellFailures(const Failures &before, const Failures &now)
{
    QList<KXFSRef> news;
    QString reason;
    for (const auto &[object, why] : now) {
        if (before.contains(object))
            continue;
        if (news.isEmpty())
            reason = why;
        news.append(object->fsRef());
        ImageNews::shared().reportMetadataChanged(object->fsRef());
    }
    for (const auto &[object, why] : before) {
        if (!now.contains(object))
            ImageNews::shared().reportMetadataChanged(object->fsRef());
    }
    if (!news.isEmpty())
        onMainThread([=] { Q_EMIT ImageNews::shared().savingFailed(news, reason); });
}

QString IVEditingManager::reasonForUnsaved(const KXFSRef &ref) const
{
    const ObjectPtr object = find(ref);
    std::lock_guard lock(m_mutex);
    const auto failure = m_failures.find(object);
    return failure != m_failures.end() ? failure->second : QString();
}
