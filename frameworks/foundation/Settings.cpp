/*
 * Keeps the settings in memory and lets a thread write them behind the caller's back. set()
 * changes m_values at once and notes the change in m_unsaved; the writer waits a moment, takes all
 * noted changes, merges them into the file's present contents and adopts what other processes have
 * changed there. m_mutex guards the values, the noted changes and m_due, and is released during
 * disk work so that readers needn't wait. Signals that arise in the writer go through the main
 * thread.
 */
#include "Settings.h"

#include <fcntl.h>
#include <sys/file.h>

#include <QDebug>

#include "FileDescriptor.h"
#include "PropertyList.h"
#include "failureReason.h"
#include "onMainThread.h"

namespace fs = std::filesystem;

namespace {

// A dragged slider sets its value many times a second.
constexpr auto pauseBeforeWriting = std::chrono::milliseconds(100);

void put(auto &values, const QString &key, const QVariant &value)
{
    if (value.isValid())
        values.insert(key, value);
    else
        values.remove(key);
}

} // namespace

Settings::Settings(fs::path file)
    : m_file(std::move(file))
{
    if (m_file.empty())
        return;
    try {
        // The writer doesn't run yet, so adopt() needs no lock here.
        adopt(PropertyList::load(m_file, QMetaType::QVariantMap).toMap());
    } catch (const fs::filesystem_error &error) {
        // Saving reads the file once more and tells the user.
        qWarning() << error.what();
    }
    m_writer = std::jthread([this](std::stop_token stop) { writeChanges(stop); });
}

Settings::~Settings()
{
    finish();
}

void Settings::finish()
{
    // Assigning an empty thread asks the old one to stop and waits for it, including its last
    // write. A second call finds nothing to stop.
    m_writer = {};
}

QVariant Settings::value(const QString &key) const
{
    std::shared_lock lock(m_mutex);
    return m_values.value(key);
}

void Settings::set(const QString &key, const QVariant &value)
{
    {
        std::unique_lock lock(m_mutex);
        const QVariant old = m_values.value(key);
        // The types as well, for a true and a one are equal.
        if (old.metaType() == value.metaType() && old == value)
            return;
        put(m_values, key, value);
        m_unsaved.insert(key, value);
        m_due = true;
    }
    m_wake.notify_one();
    // After the lock is released, since a receiver will want to call value(), which takes the same
    // mutex.
    Q_EMIT changed(key);
}

QVariantMap Settings::values() const
{
    std::shared_lock lock(m_mutex);
    QVariantMap result;
    for (auto entry = m_values.begin(); entry != m_values.end(); ++entry)
        result.insert(entry.key(), entry.value());
    return result;
}

void Settings::setValues(const QVariantMap &values)
{
    // Goes over a copy, as set() alters the original. Each key that differs sends its own signal.
    for (const QString &key : this->values().keys()) {
        if (!values.contains(key))
            set(key, {});
    }
    for (auto entry = values.begin(); entry != values.end(); ++entry)
        set(entry.key(), entry.value());
}

void Settings::writeChanges(std::stop_token stop)
{
    std::unique_lock lock(m_mutex);
    while (m_wake.wait(lock, stop, [this] { return m_due; })) {
        // The condition is never true, so this sleeps for the full pause, with the mutex released,
        // unless a stop cuts it short. Changes made meanwhile join the same write.
        m_wake.wait_for(lock, stop, pauseBeforeWriting, [] { return false; });
        writeOnce(lock);
    }
    // Changes of a failed write are put back without m_due, so the loop doesn't retry them by
    // itself. This is their last chance.
    if (!m_unsaved.isEmpty())
        writeOnce(lock);
}

void Settings::writeOnce(std::unique_lock<std::shared_mutex> &lock)
{
    m_due = false;
    // Changes set from here on gather in a fresh map and win over these.
    const QVariantMap changes = std::exchange(m_unsaved, {});
    lock.unlock();
    QVariantMap saved;
    QString failure;
    try {
        saved = merged(changes);
    } catch (const std::exception &error) {
        qWarning() << error.what();
        failure = failureReason(error);
    }
    lock.lock();

    if (failure.isEmpty()) {
        const QStringList keys = adopt(saved);
        for (const QString &key : keys)
            onMainThread(this, [this, key] { Q_EMIT changed(key); });
        return;
    }
    for (auto change = changes.begin(); change != changes.end(); ++change) {
        // If 3 couldn't be saved and the key was set to 5 meanwhile, the 5 stays.
        if (!m_unsaved.contains(change.key()))
            m_unsaved.insert(change.key(), change.value());
    }
    onMainThread(this, [this, failure] { Q_EMIT saveFailed(failure); });
}

QVariantMap Settings::merged(const QVariantMap &changes) const
{
    fs::create_directories(m_file.parent_path());
    // The folder's lock, since the file itself is replaced. Where there are no locks, the file is still never
    // torn.
    const FileDescriptor folder(open(m_file.parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    // Held until the function returns, over reading, merging and replacing. Otherwise two
    // processes could start from the same contents, and the later would undo the earlier one's
    // changes.
    flock(folder, LOCK_EX);

    QVariantMap values = PropertyList::load(m_file, QMetaType::QVariantMap).toMap();
    for (auto change = changes.begin(); change != changes.end(); ++change)
        put(values, change.key(), change.value());
    PropertyList::save(fs::weakly_canonical(m_file), values); // some users keep it elsewhere, behind a link
    return values;
}

// Takes over what others have changed, and answers those keys.
QStringList Settings::adopt(const QVariantMap &saved)
{
    // The caller holds the mutex once the writer runs. A key missing from the saved values yields
    // an invalid variant, which removes it. One in both lists is equal by its second turn and so
    // is reported once.
    QStringList result;
    const QStringList keys = m_values.keys() + saved.keys();
    for (const QString &key : keys) {
        if (m_unsaved.contains(key) || m_values.value(key) == saved.value(key))
            continue;
        put(m_values, key, saved.value(key));
        result.append(key);
    }
    return result;
}
