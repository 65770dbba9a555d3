#include "IVDirectory.h"

#include "IVDirectoryRoot.h"

#include <QSet>

class IVDirectory::Interest {
public:
    Interest(std::shared_ptr<IVDirectory> directory, void (IVDirectory::*end)())
        : m_directory(std::move(directory))
        , m_end(end)
    {
    }
    ~Interest() { (m_directory.get()->*m_end)(); }
    Interest(const Interest &) = delete;
    Interest &operator=(const Interest &) = delete;

private:
    const std::shared_ptr<IVDirectory> m_directory;
    void (IVDirectory::*const m_end)();
};

IVDirectory::IVDirectory(IVDirectoryRoot &root)
    : m_root(root)
{
}

std::shared_ptr<IVDirectory::Scan> IVDirectory::scan()
{
    if (auto scan = m_scan.lock())
        return scan;
    const auto scan = std::make_shared<Scan>(shared_from_this(), &IVDirectory::endScan);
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

std::shared_ptr<IVDirectory::Listing> IVDirectory::listing()
{
    if (auto listing = m_listing.lock())
        return listing;
    const auto listing = std::make_shared<Listing>(shared_from_this(), &IVDirectory::listingEnded);
    m_listing = listing;
    directories();
    return listing;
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

void IVDirectory::forgetDirectories()
{
    m_wantsDirectories = false;
    m_hasDirectoryList = false;
}

std::vector<std::filesystem::path> pathsOf(const QList<std::shared_ptr<IVDirectory>> &directories)
{
    std::vector<std::filesystem::path> paths;
    for (const auto &directory : directories)
        paths.push_back(directory->path());
    return paths;
}
