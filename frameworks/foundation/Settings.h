#pragma once

#include <condition_variable>
#include <filesystem>
#include <shared_mutex>
#include <thread>

#include <QHash>
#include <QObject>
#include <QVariant>

#include "SharedObject.h"
#include "programFolders.h"

// The user's settings by key, in one property list file. It holds only what somebody has set, never a
// default. QSettings would lose the types of values.
//
// Values are read from any thread and changed on the main thread. A change is written a moment later by a
// thread of its own, merged with what other processes wrote in the meantime.
class Settings : public QObject, public SharedObject<Settings> {
    Q_OBJECT

public:
    // Without a file the values live in memory only.
    explicit Settings(std::filesystem::path file = programFolders::settings() / "settings.plist");
    ~Settings() override;
    // Writes what is not written yet. Later changes live in memory only.
    void finish();

    // Invalid when nobody has set the key.
    QVariant value(const QString &key) const;
    // Types are those of a property list; an invalid value removes the key.
    void set(const QString &key, const QVariant &value);

    // All at once, as a theme needs it.
    QVariantMap values() const;
    void setValues(const QVariantMap &values);

Q_SIGNALS:
    void changed(const QString &key);
    // The changes are kept, and tried again with the next one.
    void saveFailed(const QString &reason);

private:
    void writeChanges(std::stop_token stop);
    void writeOnce(std::unique_lock<std::shared_mutex> &lock);
    QVariantMap merged(const QVariantMap &changes) const;
    QStringList adopt(const QVariantMap &saved);

    const std::filesystem::path m_file;
    mutable std::shared_mutex m_mutex;
    QHash<QString, QVariant> m_values;
    QVariantMap m_unsaved; // an invalid value stands for a removed key
    bool m_due = false;
    std::condition_variable_any m_wake;
    std::jthread m_writer;
};
