#include "IVDirectoryRoot.h"

#include "BrowserPrefs.h"
#include "ImageManager.h"
#include "ImageNews.h"
#include "Trash.h"
#include "VolumeTable.h"
#include "entryNames.h"
#include "isInside.h"
#include "systemFolder.h"
#include "text.h"

#include <algorithm>
#include <fcntl.h>
#include <set>

namespace fs = std::filesystem;

namespace {

// Readers mostly wait for disks, and some wait forever for a dead one.
constexpr int readerCount = 16;
constexpr int walkerCount = 8;

constexpr std::string_view headingOrder[] = {"/Searches", "/Devices", "/Volumes", "/QuvLibraries", "/Places"};

constexpr std::pair<QStandardPaths::StandardLocation, const char *> folderIcons[] = {
    {QStandardPaths::HomeLocation, "folder_home"}, // first: missing folders are said to be there
    {QStandardPaths::DesktopLocation, "folder_desktop"},
    {QStandardPaths::DocumentsLocation, "folder_documents"},
    {QStandardPaths::DownloadLocation, "folder_downloads"},
    {QStandardPaths::PicturesLocation, "folder_pictures"},
};

// A file stands for its folder.
KXFSRef folderOf(const fs::path &path)
{
    const KXFSRef ref = KXFSRef::fsRefForPath(path);
    const bool isFolder = ref.isDirectory() && !entryNames::isPicturePackage(path.native());
    return !ref || isFolder ? ref : KXFSRef::fsRefForPath(path.parent_path());
}

} // namespace

IVDirectoryRoot::IVDirectoryRoot()
    : m_places(std::make_shared<IVBookmarks>(*this, "/Places", text("Places")))
    , m_volumes(std::make_shared<IVFolderHeading>(*this, "/Volumes", text("Volumes")))
    , m_headings{m_volumes, m_places}
    , m_readers(DiskQueues::usualPatience, readerCount)
    , m_walkers(DiskQueues::usualPatience, walkerCount, DiskQueues::Manners::Nice)
{
    for (const auto &[location, name] : folderIcons)
        m_folderIcons.emplace(systemFolder(location), name);
    scheduleRefresh();
    connect(&VolumeTable::shared(), &VolumeTable::changed, this, &IVDirectoryRoot::scheduleRefresh);
    connect(&FileReferenceNews::shared(), &FileReferenceNews::moved, this, &IVDirectoryRoot::moved);

    BrowserPrefs &prefs = BrowserPrefs::sharedPrefs();
    connect(&prefs.deepFolderView, &SettingBase::changed, this, &IVDirectoryRoot::refreshAll);
    connect(&prefs.userPlaces, &SettingBase::changed, this, &IVDirectoryRoot::updatePlaces);

    connect(&ImageManager::shared(), &ImageManager::failed, this,
        [this](const std::shared_ptr<IVImage> &image) { registerFailedImages({image}); });
    connect(&ImageNews::shared(), &ImageNews::lookChanged, this, [this](const QSet<KXFSRef> &files) {
        const auto before = m_failed.size();
        for (const KXFSRef &file : files) {
            m_failed.remove(file);
            // The system tells the folder of a hard link nothing of what is done under the other names.
            for (const KXFSRef &other : file.otherNames())
                refreshFile(other.path());
        }
        if (m_failed.size() != before)
            Q_EMIT failedImagesChanged();
    });
}

// Each other computer has readers of its own: when it stops answering, it holds none that others need.
RAOperationQueue &IVDirectoryRoot::readersOf(const fs::path &path)
{
    const auto volume = VolumeTable::shared().volumeOf(path);
    const bool isRemote = volume && (volume->kind == Volume::Kind::Network || volume->isDesktops());
    return m_readers.queueOf(isRemote ? hash_value(volume->path) : thisComputer);
}

// Links on this computer may lead to others, which aren't asked where.
fs::path IVDirectoryRoot::linkedPlace(const fs::path &path)
{
    fs::path place;
    for (const fs::path &name : path) {
        place /= name;
        std::error_code isNone;
        const bool isRemote = &readersOf(place) != &readers();
        if (const fs::path target = isRemote ? "" : fs::read_symlink(place, isNone); !target.empty())
            place = (place.parent_path() / target).lexically_normal();
    }
    return place;
}

// The system would answer most other questions from what it remembers.
void IVDirectoryRoot::whenReachable(const fs::path &folder, QObject *context, std::function<void()> work)
{
    const auto opens = [folder] {
        return FileDescriptor(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)).isOpen();
    };
    ask(folder, context, opens, [work = std::move(work)](bool) { work(); });
}

std::shared_ptr<IVDirectory> IVDirectoryRoot::directoryAtPath(const fs::path &path)
{
    if (auto source = sourceAtPath(path))
        return source;
    const KXFSRef folder = askBriefly(path, [path] { return folderOf(path); }).value_or(KXFSRef());
    return folder ? directoryOf(folder) : nullptr;
}

std::shared_ptr<IVDirectory> IVDirectoryRoot::sourceAtPath(const fs::path &path) const
{
    for (const auto &heading : m_headings) {
        if (isInside(path, heading->path()))
            return heading->directoryAtPath(path);
    }
    return nullptr;
}

std::shared_ptr<IVDiskDirectory> IVDirectoryRoot::directoryOf(const KXFSRef &folder)
{
    std::shared_ptr<IVDiskDirectory> directory = m_directories.find(folder);
    if (!directory) {
        directory = std::make_shared<IVDiskDirectory>(*this, folder);
        m_directories.insert(folder, directory);
        m_directoriesByPath.insert(folder.path(), directory);
    }
    return directory;
}

IVDirectoryRoot::DirectoryList IVDirectoryRoot::directoriesOf(const QList<KXFSRef> &folders)
{
    DirectoryList directories;
    for (const KXFSRef &folder : folders)
        directories.append(directoryOf(folder));
    return directories;
}

void IVDirectoryRoot::addHeading(const std::shared_ptr<IVSpecialDirectory> &heading)
{
    m_headings.append(heading);
    std::ranges::stable_sort(m_headings, {},
        [](const auto &other) { return std::ranges::find(headingOrder, other->path().native()); });
}

std::shared_ptr<IVDirectory> IVDirectoryRoot::directoryWithPrefixPath(const fs::path &path) const
{
    return m_places->innermost(path).value_or(m_volumes->innermost(path).value_or(nullptr));
}

bool IVDirectoryRoot::isFixedPlace(const fs::path &path)
{
    return path == systemFolder(QStandardPaths::HomeLocation)
        || path == systemFolder(QStandardPaths::PicturesLocation);
}

void IVDirectoryRoot::updatePlaces()
{
    const fs::path home = systemFolder(QStandardPaths::HomeLocation);
    const fs::path pictures = systemFolder(QStandardPaths::PicturesLocation);
    PathListSetting &setting = BrowserPrefs::sharedPrefs().userPlaces;
    const std::vector<fs::path> stored = setting();
    std::vector<fs::path> places = stored;
    if (places.empty()) {
        places = {systemFolder(QStandardPaths::DesktopLocation), home,
            systemFolder(QStandardPaths::DocumentsLocation), pictures};
    }
    for (const fs::path &place : {pictures, home}) {
        if (std::ranges::find(places, place) == places.end())
            places.insert(places.begin(), place);
    }
    if (places != stored)
        setting.set(places);
    m_places->setPaths(places);
}

// One that went to the trash is expected back where it was.
void IVDirectoryRoot::movePlaces(const fs::path &from, const fs::path &to)
{
    PathListSetting &setting = BrowserPrefs::sharedPrefs().userPlaces;
    std::vector<fs::path> places = setting();
    for (fs::path &place : places)
        place = afterMove(place, from, to);
    if (places != setting() && !Trash::contains(to))
        setting.set(places);
}

void IVDirectoryRoot::scheduleRefresh()
{
    std::vector<fs::path> paths;
    for (const Volume &volume : VolumeTable::shared().mountedVolumes())
        paths.push_back(volume.path);
    m_volumes->setPaths(paths);
    std::set<uint64_t> disks{thisComputer};
    for (const fs::path &path : paths)
        disks.insert(hash_value(path));
    m_readers.keepOnly(disks);
    updatePlaces();
    refreshAll();
    for (const auto &heading : std::as_const(m_headings))
        heading->refresh();
}

void IVDirectoryRoot::refreshAll()
{
    for (const auto &directory : m_directories.values())
        directory->refresh();
}

// A folder takes all that it holds along.
void IVDirectoryRoot::moved(const fs::path &from, const fs::path &to)
{
    const auto directories = m_directoriesByPath.take(from);
    for (const auto &directory : directories)
        m_directoriesByPath.insert(directory->path(), directory);
    movePlaces(from, to);
    m_manualOrders.moved(from, to);
    for (const auto &directory : directories) {
        Q_EMIT directory->renamed(afterMove(directory->path(), to, from));
        directory->refresh();
    }
    refreshFile(from);
    refreshFile(to);
}

void IVDirectoryRoot::refreshFile(const fs::path &file)
{
    if (const auto above = m_directoriesByPath.find(file.parent_path()))
        above->refreshPaths({file});
}

void IVDirectoryRoot::setManualOrder(const ManualOrders::Paths &folders, const ManualOrders::Paths &images)
{
    m_manualOrders.set(folders, images);
    Q_EMIT manualOrderChanged(folders);
}

void IVDirectoryRoot::restoreManualOrder(const ManualOrders::Paths &folders, const QByteArray &stored)
{
    m_manualOrders.restore(folders, stored);
    Q_EMIT manualOrderChanged(folders);
}

void IVDirectoryRoot::registerFailedImages(const ImageList &images)
{
    const auto before = m_failed.size();
    for (const auto &image : images) {
        if (const size_t version = image->failure())
            m_failed[image->fsRef()] = version;
    }
    if (m_failed.size() != before)
        Q_EMIT failedImagesChanged();
}

void IVDirectoryRoot::checkFailedImages(const ImageList &images)
{
    for (const auto &image : images) {
        const KXFSRef ref = image->fsRef();
        const size_t failed = m_failed.value(ref);
        if (!failed)
            continue;
        ask(
            ref.path(), this, [ref] { return PictureState::of(ref.path()).number(); },
            [this, ref, failed](size_t found) {
                if (found != failed && m_failed.remove(ref))
                    Q_EMIT failedImagesChanged();
            });
    }
}
