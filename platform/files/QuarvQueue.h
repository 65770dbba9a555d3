#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>

#include <QSocketNotifier>
#include <QTimer>

#include "FileDescriptor.h"

// Tells which entries of folders appear, change or go. What is written on a file manager's share rests before
// it is told, since nobody may look at it earlier. Made after VolumeTable; made and destroyed on the main
// thread.
class QuarvQueue {
public:
    using Names = std::set<std::string>;
    // Called on the main thread, for all that happens within a moment. Without names anything may have
    // changed, the folder itself included.
    using Changed = std::function<void(const Names &names)>;
    class Watch;

    QuarvQueue();
    ~QuarvQueue();
    QuarvQueue(const QuarvQueue &) = delete;
    QuarvQueue &operator=(const QuarvQueue &) = delete;

    // Watches a folder, but nothing below it, as long as the result lives. None when the system can't.
    // Safe to use from any thread; may wait for the disk.
    std::shared_ptr<Watch> addPath(const std::filesystem::path &folder, Changed changed);

private:
    struct Shared;

    void readEvents();
    void tell();

    const std::shared_ptr<Shared> m_shared; // with the watches
    QSocketNotifier m_notifier;
    QTimer m_pause;
    QTimer m_rest; // begins anew whenever something is written on such a share
    std::map<std::pair<int, std::string>, bool> m_changes; // by watch descriptor and name: whether it rests
};
