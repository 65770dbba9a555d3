#include "IVDirectory.h"

#include "IVDirectoryRoot.h"

#include <QSet>

class IVDirectory::Scan {
public:
    explicit Scan(std::shared_ptr<IVDirectory> directory)
        : m_directory(std::move(directory))
    {
    }
    ~Scan() { m_directory->endScan(); }
    Scan(const Scan &) = delete;
    Scan &operator=(const Scan &) = delete;

private:
    const std::shared_ptr<IVDirectory> m_directory;
};

IVDirectory::IVDirectory(IVDirectoryRoot &root)
    : m_root(root)
{
}

std::shared_ptr<IVDirectory::Scan> IVDirectory::scan()
{
    if (auto scan = m_scan.lock())
        return scan;
    const auto scan = std::make_shared<Scan>(shared_from_this());
    m_scan = scan;
    scanBegan();
    return scan;
}

void IVDirectory::endScan()
{
    m_root.discard(std::exchange(m_images, {}));
    m_state = State::Unread;
    scanEnded();
}

const IVDirectory::DirectoryList &IVDirectory::directories()
{
    if (!std::exchange(m_wantsDirectories, true) && !m_hasDirectoryList)
        listDirectories();
    return m_directories;
}

IVDirectory::DirectoryList IVDirectory::wayTo(const std::filesystem::path &path)
{
    if (isOnDisk())
        return {};
    if (this->path() == path)
        return {shared_from_this()};
    for (const auto &directory : std::as_const(m_directories)) {
        if (const DirectoryList way = directory->wayTo(path); !way.isEmpty())
            return DirectoryList{shared_from_this()} + way;
    }
    return {};
}

std::shared_ptr<IVDirectory> IVDirectory::directoryAtPath(const std::filesystem::path &path)
{
    directories();
    const DirectoryList way = wayTo(path);
    return way.size() > 1 ? way.last() : nullptr;
}

void IVDirectory::changeImages(const ImageList &added, const ImageList &updated, const ImageList &removed)
{
    if (!removed.isEmpty()) {
        const QSet<std::shared_ptr<IVImage>> gone(removed.begin(), removed.end());
        m_images.removeIf([&](const auto &image) { return gone.contains(image); });
    }
    m_images += added;
    if (!added.isEmpty() || !updated.isEmpty() || !removed.isEmpty())
        Q_EMIT imagesChanged(added, updated, removed);
}

void IVDirectory::setState(State state)
{
    if (std::exchange(m_state, state) != state)
        Q_EMIT stateChanged();
}

void IVDirectory::setDirectories(const DirectoryList &directories)
{
    if (std::exchange(m_hasDirectoryList, true) && m_directories == directories)
        return;
    m_directories = directories;
    Q_EMIT directoriesChanged();
}

std::vector<std::filesystem::path> pathsOf(const QList<std::shared_ptr<IVDirectory>> &directories)
{
    std::vector<std::filesystem::path> paths;
    for (const auto &directory : directories)
        paths.push_back(directory->path());
    return paths;
}
