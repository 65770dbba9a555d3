#pragma once

#include "IVDirectory.h"

// A heading of the sidebar. A kind of source derives from it, gives its rows to setDirectories, and is
// given to IVDirectoryRoot::addHeading.
class IVSpecialDirectory : public IVDirectory {
public:
    IVSpecialDirectory(IVDirectoryRoot &root, std::filesystem::path path, QString name)
        : IVDirectory(root)
        , m_path(std::move(path))
        , m_name(std::move(name))
    {
    }

    std::filesystem::path path() const override { return m_path; }
    QString name() const override { return m_name; }

private:
    const std::filesystem::path m_path;
    const QString m_name;
};
