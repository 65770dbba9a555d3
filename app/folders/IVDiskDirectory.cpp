#include "IVDiskDirectory.h"

#include "BrowserPrefs.h"
#include "ExtendedAttributes.h"
#include "FinderInfo.h"
#include "IVDirectoryRoot.h"
#include "Notifier.h"
#include "VolumeTable.h"
#include "failureReason.h"
#include "icon.h"
#include "text.h"

#include <map>

#include <QDir>

namespace {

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
    const ExtendedAttributes attributes(folder);
    const QVariant value = attributes.value(AttributeNames::colorTags);
    return FinderInfo::withLabel(value.isValid() ? KXColorTag::fromStored(value) : QList<KXColorTag>(),
        attributes.data(FinderInfo::attribute).value_or(QByteArray()));
}

} // namespace

IVDiskDirectory::IVDiskDirectory(IVDirectoryRoot &root, const KXFSRef &ref)
    : IVFileDirectory(root)
    , m_ref(ref)
{
}

QString IVDiskDirectory::name() const
{
    const std::filesystem::path path = this->path();
    const auto volume = volumeMountedAt(path);
    return volume ? volume->name : QString::fromStdString(path.filename());
}

QIcon IVDiskDirectory::icon() const
{
    const std::filesystem::path path = this->path();
    if (const auto volume = volumeMountedAt(path))
        return ::icon(volumeIcons.at(volume->kind));
    const auto name = root().m_folderIcons.find(path);
    return ::icon(name == root().m_folderIcons.end() ? "folder" : name->second);
}

bool IVDiskDirectory::isRenameAllowed() const
{
    const std::filesystem::path path = this->path();
    return !volumeMountedAt(path) && path != QDir::home().filesystemPath();
}

QList<KXColorTag> IVDiskDirectory::colorTags()
{
    if (!m_colorTags) {
        m_colorTags.emplace();
        refreshColorTags();
    }
    return *m_colorTags;
}

void IVDiskDirectory::refreshColorTags()
{
    if (!m_colorTags)
        return;
    const auto read = [folder = path()] {
        try {
            return KXFinderLabel::filteredLabelsFromTags(storedTags(folder));
        } catch (const std::exception &) {
            return QList<KXColorTag>();
        }
    };
    m_colorTagsQuestion.request_stop();
    m_colorTagsQuestion = root().ask(path(), this, read, [this](const QList<KXColorTag> &tags) {
        if (std::exchange(*m_colorTags, tags) != tags)
            Q_EMIT colorTagsChanged();
    });
}

void IVDiskDirectory::changeColorTag(int label, KXFinderLabel::Operation operation)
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
    root().ask(path(), this, change, [this](const QString &failure) {
        refreshColorTags();
        if (!failure.isEmpty())
            Notifier::warn(text("The label of “%1” can't be changed.", {name()}), failure);
    });
}

void IVDiskDirectory::refreshPaths(const QuarvQueue::Names &paths)
{
    if (!isWanted())
        return;
    for (const auto &directory : listedDirectories()) {
        auto *folder = dynamic_cast<IVDiskDirectory *>(directory.get());
        if (folder && folder->m_colorTags && (paths.empty() || paths.contains(folder->path())))
            folder->refreshColorTags();
    }
    IVFileDirectory::refreshPaths(paths);
}

void IVDiskDirectory::listingEnded()
{
    if (!isWanted())
        letGo();
}

bool IVDiskDirectory::isWanted() const
{
    const bool isAsked = wantsDirectories() && !hasDirectoryList();
    return isScanned() || isListed() || isAsked;
}

void IVDiskDirectory::letGo()
{
    IVFileDirectory::letGo();
    forgetDirectories();
}

void IVDiskDirectory::describe(FolderReader::Task &task)
{
    task.folder = m_ref;
    task.depth = BrowserPrefs::sharedPrefs().deepFolderView();
}

void IVDiskDirectory::readingEnded(State state, bool)
{
    setState(state);
    if (state == State::Complete && isScanned() && takeLoss())
        Q_EMIT root().scanEnded(shared_from_this());
}
