#pragma once

#include "IVDirectory.h"

// Owns the folders that the program knows, one object a path, and the roots of the sidebar.
class IVDirectoryRoot : public QObject {
    Q_OBJECT
public:
    static IVDirectoryRoot &sharedRoot();

    // The folder at a path, or the folder of the file there. None when nothing is there.
    std::shared_ptr<IVDirectory> directoryAtPath(const std::filesystem::path &path);

    // In the order of the sidebar: volumes, places.
    QList<std::shared_ptr<IVDirectory>> directories() const;
    std::shared_ptr<IVDirectory> standardDirectories() const; // the places
    std::shared_ptr<IVDirectory> volumes() const;

Q_SIGNALS:
    void rootChanged();
};
