#include "ExifDelegate.h"

#include "BrowserPrefs.h"
#include "GeneralPrefs.h"
#include "IVEditingManager.h"
#include "IVUndoManager.h"
#include "ImageNews.h"
#include "MapsPrefs.h"
#include "fileCommands.h"
#include "imageEdits.h"
#include "isInside.h"
#include "onMainThread.h"

#include <chrono>
#include <thread>

#include <QApplication>
#include <QEventLoop>
#include <QPointer>

using namespace std::chrono_literals;

namespace {

// Most images answer sooner, and the panel goes from one to the next without a blink.
constexpr auto patience = 80ms;

// A disk that takes longer to answer doesn't keep the user from going on.
constexpr auto longestWait = 5s;

// Lets tests have a slow disk.
std::chrono::milliseconds readingDelay()
{
    return std::chrono::milliseconds(qEnvironmentVariableIntValue("VOSK_METADATA_DELAY"));
}

// So that the lines don't move while the next image is read.
std::vector<TagBlock> withoutValues(std::vector<TagBlock> blocks)
{
    for (TagBlock &block : blocks) {
        for (TagItem &item : block.items) {
            item.value.clear();
            item.isEditable = false;
        }
    }
    return blocks;
}

// The time zone that holds here on that day, as IPTC writes it.
QString localZone(const QDateTime &wallClock)
{
    const int minutes = QDateTime(wallClock.date(), wallClock.time()).offsetFromUtc() / 60;
    return QString::asprintf(
        "%c%02d%02d", minutes < 0 ? '-' : '+', std::abs(minutes) / 60, std::abs(minutes) % 60);
}

// Tags that the user added or removed, and no others, change in all images.
auto changeOfTags(const QVariant &before, const QVariant &after)
{
    Edits from;
    Edits to;
    from.tags = before.value<QList<KXColorTag>>();
    to.tags = after.value<QList<KXColorTag>>();
    return [=](Edits &edits) { edits = edits.withChange(from, to); };
}

} // namespace

ExifDelegate::ExifDelegate(QObject *parent)
    : QObject(parent)
    , m_blocks(tagBlocks(nullptr))
{
    m_patience.setSingleShot(true);
    m_patience.setInterval(patience);
    connect(&m_patience, &QTimer::timeout, this, [this] { show({}, withoutValues(m_blocks)); });
    observe();
}

// ---- What is shown

void ExifDelegate::observe()
{
    connect(&ImageNews::shared(), &ImageNews::metadataChanged, this, &ExifDelegate::reloadIfShown);
    connect(&ImageNews::shared(), &ImageNews::lookChanged, this, &ExifDelegate::reloadIfShown);
    connect(&FileReferenceNews::shared(), &FileReferenceNews::moved, this,
        [this](const std::filesystem::path &, const std::filesystem::path &to) {
            if (m_wanted.masterImage && isInside(m_wanted.masterImage->path(), to))
                reload();
        });
    connect(&BrowserPrefs::sharedPrefs().enable24Hours, &SettingBase::changed, this, &ExifDelegate::reload);
    connect(
        &GeneralPrefs::sharedPrefs().autoSyncMetadata, &SettingBase::changed, this, &ExifDelegate::reload);
    connect(&MapsPrefs::sharedPrefs().displayGPSInDecimalDegrees, &SettingBase::changed, this,
        &ExifDelegate::reload);
}

void ExifDelegate::selectionDidChange(const ImageList &images, const std::shared_ptr<IVImage> &masterImage)
{
    const Selection selection{images, masterImage};
    if (selection == m_wanted)
        return;
    const bool isSameImage = masterImage == m_wanted.masterImage;
    m_wanted = selection;
    m_deadline.setRemainingTime(longestWait);
    Q_EMIT imagesWillChange();
    if (!isSameImage)
        m_patience.start();
    reload();
}

void ExifDelegate::waitForValues()
{
    if (m_shown == m_wanted || m_deadline.hasExpired())
        return;
    QEventLoop loop;
    connect(this, &ExifDelegate::blocksChanged, &loop, [&] {
        if (m_shown == m_wanted)
            loop.quit();
    });
    connect(this, &QObject::destroyed, &loop, &QEventLoop::quit);
    QTimer::singleShot(int(m_deadline.remainingTime()), &loop, &QEventLoop::quit);
    loop.exec(QEventLoop::ExcludeUserInputEvents);
}

void ExifDelegate::reloadIfShown(const QSet<KXFSRef> &files)
{
    if (m_wanted.masterImage && files.contains(m_wanted.masterImage->fsRef()))
        reload();
}

void ExifDelegate::reload()
{
    m_queue.cancelAllOperations();
    const int request = ++m_request;
    if (!m_wanted.masterImage)
        return show(m_wanted, tagBlocks(nullptr));
    const uint64_t disk = m_wanted.masterImage->fsRef().identity().device;
    m_queue.addOperation(disk, [self = QPointer(this), request, selection = m_wanted](std::stop_token) {
        std::this_thread::sleep_for(readingDelay());
        onMainThread([=, blocks = tagBlocks(selection.masterImage.get())] {
            if (self && request == self->m_request)
                self->show(selection, blocks);
        });
    });
}

void ExifDelegate::show(const Selection &selection, std::vector<TagBlock> blocks)
{
    m_patience.stop();
    m_shown = selection;
    m_blocks = std::move(blocks);
    Q_EMIT blocksChanged();
}

// ---- Edits

void ExifDelegate::edit(const TagItem &item, const QVariant &value)
{
    if (!m_shown.masterImage)
        return;
    switch (item.kind) {
    case TagItem::Fact:
        return;
    case TagItem::Rating:
        return imageEdits::setRating(editedImages(), value.toInt());
    case TagItem::FileName:
        return rename(value.toString());
    case TagItem::Keywords:
        return imageEdits::changeKeywords(editedImages(), item.value.toStringList(), value.toStringList());
    case TagItem::Tags:
        return change("Tags", changeOfTags(item.value, value));
    case TagItem::Text:
    case TagItem::Date:
    case TagItem::DateAndTime:
        return changeText(item, value);
    }
}

ImageList ExifDelegate::editedImages() const
{
    return GeneralPrefs::sharedPrefs().autoSyncMetadata() && m_shown.images.size() > 1
        ? m_shown.images
        : ImageList{m_shown.masterImage};
}

void ExifDelegate::change(const QString &name, const std::function<void(Edits &)> &change)
{
    IVUndoManager &undo = IVUndoManager::sharedUndoManager();
    const ImageList images = editedImages();
    undo.commands().whenKnown(images, [=, &undo] { undo.change(name, images, change); });
}

void ExifDelegate::changeText(const TagItem &item, const QVariant &value)
{
    const QString &key = item.key;
    QVariantMap texts;
    if (value.typeId() != QMetaType::QDateTime) {
        texts[key == "Exif.Exif.UserComment" ? "UserComment" : key] = value;
    } else if (const QDateTime date = value.toDateTime(); key.startsWith("Exif.IPTC.")) {
        texts[key] = date.toString("yyyyMMdd");
        if (item.kind == TagItem::DateAndTime)
            texts[timeKeyOf(key)] =
                date.toString("HHmmss") + (item.zone.isEmpty() ? localZone(date) : item.zone);
    } else {
        texts[key] = QDateTime(date.date(), date.time());
    }
    change(item.title, [=](Edits &edits) { edits.iptc.insert(texts); });
}

// ---- Files

void ExifDelegate::rename(const QString &name)
{
    fileCommands::rename(m_shown.masterImage->path(), name, QApplication::activeWindow());
    reload(); // the old name comes back when the new one can't be
}

QString ExifDelegate::reasonForUnsaved() const
{
    return m_shown.masterImage
        ? IVEditingManager::defaultEditingManager().reasonForUnsaved(m_shown.masterImage->fsRef())
        : QString();
}
