#include "IVDirectory.h"

#include "BrowserPrefs.h"
#include "ExtendedAttributes.h"
#include "IVDirectoryRoot.h"
#include "Notifier.h"
#include "VolumeTable.h"
#include "failureReason.h"
#include "icon.h"
#include "onMainThread.h"
#include "text.h"

#include <algorithm>
#include <map>

#include <QDir>

namespace {

// How often a folder is read that can't be watched, and at most how much of the time that may take.
constexpr std::chrono::milliseconds pollInterval{2000};
constexpr int pollShare = 20;

const std::map<Volume::Kind, QString> volumeIcons = {
    {Volume::Kind::Disk, "volume_disk"},
    {Volume::Kind::Removable, "volume_removable"},
    {Volume::Kind::Optical, "volume_optical"},
    {Volume::Kind::Network, "volume_network"},
    {Volume::Kind::System, "volume_disk"},
};

std::optional<Volume> volumeMountedAt(const std::filesystem::path &path)
{
    const auto volume = VolumeTable::shared().volumeOf(path);
    return volume && volume->path == path ? volume : std::nullopt;
}

QList<KXColorTag> storedTags(const std::filesystem::path &folder)
{
    const QVariant value = ExtendedAttributes(folder).value(AttributeNames::colorTags);
    return value.isValid() ? KXColorTag::fromStored(value) : QList<KXColorTag>();
}

} // namespace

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

IVDirectory::IVDirectory(IVDirectoryRoot &root, const KXFSRef &ref)
    : m_root(root)
    , m_ref(ref)
{
    m_poll.setSingleShot(true);
    connect(&m_poll, &QTimer::timeout, this, [this] { refresh(); });
}

IVDirectory::~IVDirectory()
{
    if (m_reading)
        m_reading->request_stop();
}

QString IVDirectory::name() const
{
    const std::filesystem::path path = this->path();
    const auto volume = volumeMountedAt(path);
    return volume ? volume->name : QString::fromStdString(path.filename());
}

QIcon IVDirectory::icon() const
{
    const std::filesystem::path path = this->path();
    if (const auto volume = volumeMountedAt(path))
        return ::icon(volumeIcons.at(volume->kind));
    const auto name = m_root.m_folderIcons.find(path);
    return ::icon(name == m_root.m_folderIcons.end() ? "folder" : name->second);
}

bool IVDirectory::isRenameAllowed() const
{
    const std::filesystem::path path = this->path();
    return !volumeMountedAt(path) && path != QDir::home().filesystemPath();
}

const QList<KXColorTag> &IVDirectory::colorTags()
{
    if (!m_colorTags) {
        m_colorTags.emplace();
        refreshColorTags();
    }
    return *m_colorTags;
}

void IVDirectory::refreshColorTags()
{
    if (!m_colorTags || !m_ref)
        return;
    const auto read = [folder = path()] {
        try {
            return KXFinderLabel::filteredLabelsFromTags(storedTags(folder));
        } catch (const std::exception &) {
            return QList<KXColorTag>();
        }
    };
    m_colorTagsQuestion.request_stop();
    m_colorTagsQuestion = m_root.ask(path(), this, read, [this](const QList<KXColorTag> &tags) {
        if (std::exchange(*m_colorTags, tags) != tags)
            Q_EMIT colorTagsChanged();
    });
}

void IVDirectory::changeColorTag(int label, KXFinderLabel::Operation operation)
{
    const auto change = [=, folder = path()] {
        try {
            const auto tags = KXFinderLabel::changeColorTag(storedTags(folder), label, operation);
            ExtendedAttributes(folder).setValue(
                AttributeNames::colorTags, tags.isEmpty() ? QVariant() : KXColorTag::toStored(tags));
            return QString();
        } catch (const std::exception &error) {
            return failureReason(error);
        }
    };
    m_root.ask(path(), this, change, [this](const QString &failure) {
        refreshColorTags();
        if (!failure.isEmpty())
            Notifier::warn(text("The label of “%1” can't be changed.", {name()}), failure);
    });
}

std::shared_ptr<IVDirectory::Scan> IVDirectory::scan()
{
    if (auto scan = m_scan.lock())
        return scan;
    const auto scan = std::make_shared<Scan>(shared_from_this());
    m_scan = scan;
    refresh();
    return scan;
}

void IVDirectory::endScan()
{
    if (m_reading)
        m_reading->request_stop();
    m_reading.reset();
    m_root.discard(std::exchange(m_contents, {}));
    m_root.discard(std::exchange(m_images, {}));
    m_state = State::Unread;
    refresh(); // the subfolders may still be wanted
}

const QList<std::shared_ptr<IVDirectory>> &IVDirectory::directories()
{
    if (!std::exchange(m_wantsDirectories, true) && !m_hasDirectoryList)
        refresh();
    return m_directories;
}

bool IVDirectory::isWanted() const
{
    return m_ref && (m_wantsDirectories || !m_scan.expired());
}

void IVDirectory::refresh(const QuarvQueue::Names &paths)
{
    if (!isWanted())
        return;
    for (const auto &directory : std::as_const(m_directories)) {
        if (directory->m_colorTags && (paths.empty() || paths.contains(directory->path())))
            directory->refreshColorTags();
    }
    if (paths.empty())
        m_changes.emplace();
    else if (!m_changes)
        m_changes = paths;
    else if (!m_changes->empty()) // else everything is looked at anyway
        m_changes->insert(paths.begin(), paths.end());
    if (!m_reading)
        read();
}

void IVDirectory::read()
{
    m_poll.stop();
    if (!m_contents)
        m_contents = std::make_shared<FolderContents>();
    if (m_state == State::Unread)
        setState(State::Reading);

    // Only the main thread may hold a folder; what a reading tells after its end is of no interest.
    const std::weak_ptr<IVDirectory> self = weak_from_this();
    const std::weak_ptr<FolderContents> contents = m_contents;
    const auto tell = [self, contents](auto work) {
        onMainThread([=] {
            const auto directory = self.lock();
            if (directory && directory->m_contents && directory->m_contents == contents.lock())
                work(*directory);
        });
    };

    FolderReader::Task task;
    task.folder = m_ref;
    task.wantsImages = !m_scan.expired();
    task.depth = BrowserPrefs::sharedPrefs().deepFolderView();
    task.changed = *std::exchange(m_changes, std::nullopt);
    task.tellChange = [self](const QuarvQueue::Names &paths) {
        if (const auto directory = self.lock())
            directory->refresh(paths);
    };
    task.deliver = [tell](const FolderNews &news) {
        tell([news](IVDirectory &directory) { directory.take(news); });
    };

    m_reading = m_root.readersOf(path()).addOperation(
        [tell, task, contents = m_contents, &watcher = *m_root.m_watcher](std::stop_token stop) mutable {
            const auto start = std::chrono::steady_clock::now();
            task.stop = stop;
            const State state = FolderReader(watcher, *contents, task).read();
            const auto duration = std::chrono::duration_cast<std::chrono::milliseconds>(
                std::chrono::steady_clock::now() - start);
            tell([state, isWatched = contents->isWatched, duration](
                     IVDirectory &directory) { directory.finish(state, isWatched, duration); });
        });
}

void IVDirectory::take(const FolderNews &news)
{
    if (!news.removed.isEmpty()) {
        const QSet<std::shared_ptr<IVImage>> removed(news.removed.begin(), news.removed.end());
        m_images.removeIf([&](const auto &image) { return removed.contains(image); });
    }
    m_images += news.added;
    if (news.folders)
        setDirectories(m_root.directoriesOf(*news.folders));
    if (!news.added.isEmpty() || !news.updated.isEmpty() || !news.removed.isEmpty())
        Q_EMIT imagesChanged(news.added, news.updated, news.removed);
}

void IVDirectory::finish(State state, bool isWatched, std::chrono::milliseconds duration)
{
    m_reading.reset();
    if (state != State::Reading)
        setState(state);
    if (state == State::Complete && !m_scan.expired())
        Q_EMIT m_root.scanEnded(shared_from_this());
    if (m_changes)
        read();
    else if (!isWatched && isWanted())
        m_poll.start(std::max(pollInterval, pollShare * duration));
}

void IVDirectory::setState(State state)
{
    if (std::exchange(m_state, state) != state)
        Q_EMIT stateChanged();
}

void IVDirectory::setDirectories(const QList<std::shared_ptr<IVDirectory>> &directories)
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
