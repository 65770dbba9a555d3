#pragma once

#include "IVDirectory.h"

#include <functional>

// A heading of the sidebar: no folder on a disk, but a list of folders.
class IVSpecialDirectory : public IVDirectory {
public:
    using List = std::function<QList<std::shared_ptr<IVDirectory>>()>;

    IVSpecialDirectory(IVDirectoryRoot &root, std::filesystem::path path, QString name, List list)
        : IVDirectory(root, {})
        , m_path(std::move(path))
        , m_name(std::move(name))
        , m_list(std::move(list))
    {
    }

    std::filesystem::path path() const override { return m_path; }
    QString name() const override { return m_name; }
    bool isRenameAllowed() const override { return false; }
    bool isMoveToTrashAllowed() const override { return false; }

    void update() { setDirectories(m_list()); }

private:
    const std::filesystem::path m_path;
    const QString m_name;
    const List m_list;
};
