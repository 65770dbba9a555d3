#include "IVDirectoryRoot.h"

#include "BrowserPrefs.h"
#include "ImageManager.h"
#include "ImageNews.h"
#include "VolumeTable.h"
#include "isInside.h"
#include "text.h"

#include <algorithm>
#include <future>

#include <QStandardPaths>

namespace fs = std::filesystem;

namespace {

// Readers mostly wait for disks, and some wait forever for a dead one.
constexpr int readerCount = 16;
constexpr std::chrono::milliseconds patience{1000};

fs::path systemFolder(QStandardPaths::StandardLocation location)
{
    return QStandardPaths::writableLocation(location).toStdString();
}

// A file stands for its folder.
KXFSRef folderOf(const fs::path &path)
{
    const KXFSRef ref = KXFSRef::fsRefForPath(path);
    return !ref || ref.isDirectory() ? ref : KXFSRef::fsRefForPath(path.parent_path());
}

} // namespace

IVDirectoryRoot::IVDirectoryRoot()
    : m_watcher(std::make_unique<QuarvQueue>())
    , m_queue(std::make_unique<RAOperationQueue>(readerCount))
    , m_places(std::make_shared<IVSpecialDirectory>(
          *this, "/Places", text("Places"), [this] { return userPlaces(); }))
    , m_volumes(std::make_shared<IVSpecialDirectory>(
          *this, "/Volumes", text("Volumes"), [this] { return mountedVolumes(); }))
{
    m_volumes->update();
    m_places->update();
    connect(&VolumeTable::shared(), &VolumeTable::changed, this, &IVDirectoryRoot::volumesChanged);
    connect(&FileReferenceNews::shared(), &FileReferenceNews::moved, this, &IVDirectoryRoot::moved);

    BrowserPrefs &prefs = BrowserPrefs::sharedPrefs();
    connect(&prefs.deepFolderView, &SettingBase::changed, this, &IVDirectoryRoot::refreshAll);
    connect(&prefs.userPlaces, &SettingBase::changed, this, [this] { m_places->update(); });

    connect(&ImageManager::shared(), &ImageManager::failed, this,
        [this](const std::shared_ptr<IVImage> &image) { registerFailedImages({image}); });
    connect(&ImageNews::shared(), &ImageNews::lookChanged, this, [this](const QSet<KXFSRef> &files) {
        const QSet<KXFSRef> changed = QSet(m_failed).intersect(files);
        m_failed.subtract(changed);
        if (!changed.isEmpty())
            Q_EMIT failedImagesChanged(changed);
    });
}

IVDirectoryRoot::~IVDirectoryRoot()
{
    m_queue->cancelAllOperations();
    if (m_queue->waitUntilDone(patience))
        return;
    // A dead disk holds a reader. Only the end of the process frees it, so what it uses stays.
    static auto &abandoned = *new std::vector<std::pair<RAOperationQueue *, QuarvQueue *>>;
    abandoned.emplace_back(m_queue.release(), m_watcher.release());
}

std::shared_ptr<IVDirectory> IVDirectoryRoot::directoryAtPath(const fs::path &path)
{
    const KXFSRef folder = folderAtPath(path);
    return folder ? directoryOf(folder) : nullptr;
}

// Another computer may never answer.
KXFSRef IVDirectoryRoot::folderAtPath(const fs::path &path)
{
    const auto volume = VolumeTable::shared().volumeOf(path);
    if (!volume || volume->kind != Volume::Kind::Network)
        return folderOf(path);
    const auto answer = std::make_shared<std::promise<KXFSRef>>();
    std::future<KXFSRef> folder = answer->get_future();
    m_queue->addHighPriorityOperation([=](std::stop_token) { answer->set_value(folderOf(path)); });
    return folder.wait_for(patience) == std::future_status::ready ? folder.get() : KXFSRef();
}

std::shared_ptr<IVDirectory> IVDirectoryRoot::directoryOf(const KXFSRef &folder)
{
    std::shared_ptr<IVDirectory> &directory = m_directories[folder];
    if (!directory)
        directory = std::make_shared<IVDirectory>(*this, folder);
    return directory;
}

IVDirectoryRoot::DirectoryList IVDirectoryRoot::directoriesOf(const QList<KXFSRef> &folders)
{
    DirectoryList directories;
    for (const KXFSRef &folder : folders)
        directories.append(directoryOf(folder));
    return directories;
}

IVDirectoryRoot::DirectoryList IVDirectoryRoot::directories() const
{
    return {m_volumes, m_places};
}

std::shared_ptr<IVDirectory> IVDirectoryRoot::directoryWithPrefixPath(const fs::path &path) const
{
    for (const auto &root : {m_places, m_volumes}) {
        std::shared_ptr<IVDirectory> innermost;
        for (const auto &directory : root->directories()) {
            const bool isDeeper =
                !innermost || directory->path().native().size() > innermost->path().native().size();
            if (isDeeper && isInside(path, directory->path()))
                innermost = directory;
        }
        if (innermost)
            return innermost;
    }
    return nullptr;
}

// The home folder and its pictures are always among them.
IVDirectoryRoot::DirectoryList IVDirectoryRoot::userPlaces()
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

    DirectoryList directories;
    for (const fs::path &place : places) {
        const auto directory = directoryAtPath(place);
        if (directory && !directories.contains(directory))
            directories.append(directory);
    }
    return directories;
}

IVDirectoryRoot::DirectoryList IVDirectoryRoot::mountedVolumes()
{
    DirectoryList directories;
    for (const Volume &volume : VolumeTable::shared().mountedVolumes()) {
        if (const auto directory = directoryAtPath(volume.path))
            directories.append(directory);
    }
    return directories;
}

void IVDirectoryRoot::volumesChanged()
{
    m_volumes->update();
    m_places->update();
    refreshAll();
}

void IVDirectoryRoot::refreshAll()
{
    for (const auto &directory : m_directories.values())
        directory->refresh();
}

// A folder takes all that it holds along.
void IVDirectoryRoot::moved(const fs::path &from, const fs::path &to)
{
    for (const auto &directory : m_directories.values()) {
        const fs::path path = directory->path();
        if (isInside(path, to)) {
            Q_EMIT directory->renamed(from.native() + path.native().substr(to.native().size()));
            directory->refresh();
        }
        for (const fs::path &changed : {from, to}) {
            if (path == changed.parent_path())
                directory->refresh({changed});
        }
    }
}

void IVDirectoryRoot::registerFailedImages(const ImageList &images)
{
    QSet<KXFSRef> failed;
    for (const auto &image : images) {
        if (!m_failed.contains(image->fsRef()))
            failed.insert(image->fsRef());
    }
    m_failed.unite(failed);
    if (!failed.isEmpty())
        Q_EMIT failedImagesChanged(failed);
}
