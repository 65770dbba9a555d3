#pragma once

#include "IVImage.h"
#include "KXFSRef.h"

#include <filesystem>
#include <memory>

#include <QIcon>
#include <QObject>

// A folder, or what the sidebar shows like one: volumes, places. IVDirectoryRoot makes and keeps them.
// Scanning and listing run on workers; everything here is called and told on the main thread.
class IVDirectory : public QObject, public std::enable_shared_from_this<IVDirectory> {
    Q_OBJECT
public:
    enum class State { Unread, Reading, Complete, Unreadable, Gone };

    const std::filesystem::path &path() const;
    QString name() const;
    virtual QIcon icon() const;
    const KXFSRef &fsRef() const;

    // The images found so far. Whoever shows them holds a scan; the folder is read and watched while one
    // lives.
    class Scan;
    std::shared_ptr<Scan> scan();
    const ImageList &images() const;
    State state() const;

    // Subfolders in display order. The first question starts the listing; directoriesChanged tells its end.
    const QList<std::shared_ptr<IVDirectory>> &directories();
    bool hasDirectoryList() const;
    virtual bool isLeaf() const { return false; }
    virtual bool isRenameAllowed() const { return true; }
    virtual bool isMoveToTrashAllowed() const { return true; }

Q_SIGNALS:
    void imagesChanged(const ImageList &added, const ImageList &updated, const ImageList &removed);
    void stateChanged();
    void directoriesChanged();
    void renamed(const std::filesystem::path &from);
};
