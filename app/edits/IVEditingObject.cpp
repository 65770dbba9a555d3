#include "IVEditingObject.h"

#include <algorithm>
#include <utility>

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>

#include <QThread>

#include "CrashReporter.h"
#include "ExifKey.h"
#include "ExtendedAttributes.h"
#include "FileDescriptor.h"
#include "IVEditingManager.h"
#include "ImageNews.h"
#include "Metadata.h"
#include "PropertyList.h"
#include "SaveHold.h"
#include "StoredEdits.h"
#include "fileError.h"
#include "keywords.h"
#include "openFiles.h"
#include "text.h"

namespace fs = std::filesystem;

namespace {

const QString textKeywords = "Exif.IPTC.Keywords";
// Set to 2 once the keywords hold those of the picture, so that they can be removed.
const QString areKeywordsComplete = "FKeywords";

bool holdsAll(const QStringList &keywords, const QStringList &some)
{
    return withoutDuplicates(keywords + some).size() == keywords.size();
}

// The list of keywords says something else when it is complete.
QVariant meaningOf(const QByteArray &attribute, const Edits &edits)
{
    const QVariant value = StoredEdits::value(attribute, edits);
    return attribute == AttributeNames::keywords ? QVariantList{value, edits.iptc.value(areKeywordsComplete)}
                                                 : value;
}

// Most files have no edits, and share these.
std::shared_ptr<const Edits> shared(Edits edits)
{
    static const auto none = std::make_shared<const Edits>();
    return edits == *none ? none : std::make_shared<const Edits>(std::move(edits));
}

IVEditingObject::OwnValues ownValuesIn(const fs::path &file)
{
    KXImageIO::Metadata metadata;
    if (const CrashReporter::Decoding decoding(file); !decoding.hasCrashedBefore()) {
        metadata.readFile(file);
        metadata.readSidecar(file);
    }
    return IVEditingObject::OwnValues::of(metadata);
}

// Other computers and the programs that offer file systems have no device. One that has answers, if only with
// an error.
bool mayFallSilent(uint64_t disk)
{
    return major(disk) == 0;
}

} // namespace

IVEditingObject::OwnValues IVEditingObject::OwnValues::of(const KXImageIO::Metadata &metadata)
{
    using KXImageIO::Metadata;
    const auto textOf = [&](const char *key) {
        const auto tag = metadata.getTag(KXImageIO::ExifKey(key));
        return tag ? tag->valueText() : std::string();
    };
    const auto rating = metadata.getTag(Metadata::ImageIO, Metadata::Rating);
    return {
        .rating = rating ? std::clamp(int(rating->integer()), 0, 5) : 0,
        .keywords = IVTokenizeString(QString::fromStdString(textOf("Exif.IPTC.Keywords"))),
        .captureTime = textOf("Exif.Exif.DateTimeOriginal"),
    };
}

QString IVEditingObject::reasonOfSilence()
{
    return text("The disk doesn't answer.");
}

uint64_t IVEditingObject::disk() const
{
    return m_disk ? m_disk.load() : m_ref.identity().device;
}

Edits IVEditingObject::storedEdits() const
{
    std::lock_guard lock(m_mutex);
    return m_stored ? *m_stored : Edits();
}

IVEditingObject::Snapshot IVEditingObject::present() const
{
    std::lock_guard lock(m_mutex);
    return m_edits;
}

IVEditingObject::Snapshot IVEditingObject::snapshot() const
{
    if (const Snapshot edits = present())
        return edits;
    IVEditingManager &manager = IVEditingManager::defaultEditingManager();
    if (QThread::currentThread() == manager.thread() && mayFallSilent(disk()))
        return manager.readInTime(std::const_pointer_cast<IVEditingObject>(shared_from_this())) ? present()
                                                                                                : shared({});
    std::lock_guard fileLock(m_fileMutex);
    if (!present())
        read();
    return present();
}

Edits IVEditingObject::change(const std::function<void(Edits &)> &change)
{
    return this->change(change, true);
}

void IVEditingObject::replay(const Edits &from, const Edits &to)
{
    change([&](Edits &edits) { edits = edits.withChange(from, to); }, false);
}

Edits IVEditingObject::change(const std::function<void(Edits &)> &change, bool isDecision)
{
    for (;;) {
        const Snapshot before = snapshot();
        Edits now = *before;
        // Without the edits that there are, a change might wipe them out.
        if (!present()) {
            ImageNews::shared().reportSavingFailed(m_ref, reasonOfSilence());
            return now;
        }
        change(now);
        now.tidy();
        if (now == *before)
            return now;
        {
            std::lock_guard lock(m_mutex);
            if (m_edits != before)
                continue;
            const QStringList elsewhere = keywordsElsewhere(now);
            const bool isTakenBack = before->iptc.contains(areKeywordsComplete)
                && !now.iptc.contains(areKeywordsComplete) && holdsAll(now.keywords, elsewhere);
            if (now.keywords != before->keywords && !elsewhere.isEmpty() && !isTakenBack)
                now.iptc[areKeywordsComplete] = 2;
            // Whoever wants the stars from before wants them whatever the picture says by now.
            if (isDecision && now.rating != before->rating && now.rating != m_own.rating)
                m_oldAttributes.erase(AttributeNames::rating);
            m_edits = shared(now);
        }
        tellChange(*before, now);
        return *before;
    }
}

void IVEditingObject::tellChange(const Edits &before, const Edits &after)
{
    if (!after.looksLike(before))
        ImageNews::shared().reportLookChanged(m_ref);
    if (!after.readsLike(before))
        ImageNews::shared().reportMetadataChanged(m_ref);
    if (!hasChanges())
        return;
    IVEditingManager::defaultEditingManager().registerModifiedEditingObject(shared_from_this());
}

bool IVEditingObject::hasChanges() const
{
    std::lock_guard lock(m_mutex);
    return m_edits && *m_edits != *m_stored;
}

// Under the file's mutex, so that of two who tell the same, neither goes on before the edits have it.
void IVEditingObject::setOwnValues(const OwnValues &values, const PictureVersion &version)
{
    Snapshot before;
    bool isNewVersion = false;
    {
        std::lock_guard fileLock(m_fileMutex);
        const FileIdentity known = m_version.identity;
        std::unique_lock lock(m_mutex);
        before = m_edits;
        if (m_own == values)
            return;
        lock.unlock();
        if (PictureVersion::of(m_ref.path()) != version)
            return;
        if (!before) {
            lock.lock();
            m_own = values;
            return;
        }
        read(); // they may be another picture's, which only the old ones can show
        lock.lock();
        const OwnValues old = std::exchange(m_own, values);
        lock.unlock();
        if (values.rating != old.rating || values.keywords != old.keywords)
            read();
        isNewVersion = m_version.identity != known;
    }
    tellChange(*before, *present());
    // It may lack the edits, which only this program has then.
    if (isNewVersion && hasChanges())
        IVEditingManager::defaultEditingManager().saveSoon();
}

void IVEditingObject::complete(Edits &edits, bool hasRating) const
{
    if (!hasRating)
        edits.rating = m_own.rating;
    if (edits.iptc.value(areKeywordsComplete).toInt() < 2)
        edits.keywords += keywordsElsewhere(edits);
    edits.tidy();
}

QStringList IVEditingObject::keywordsElsewhere(const Edits &edits) const
{
    return IVTokenizeString(edits.iptc.value(textKeywords).toString()) + m_own.keywords;
}

void IVEditingObject::refresh()
{
    Snapshot before;
    {
        std::lock_guard fileLock(m_fileMutex);
        before = present();
        // On its way, a file may be found half gone, and would count as a stranger when it arrives.
        if (!before || SaveHold::holds(m_ref.path()))
            return;
        read();
    }
    tellChange(*before, *present());
}

void IVEditingObject::pixelsReplaced(const Edits &before, const Edits &left)
{
    Snapshot known;
    {
        std::lock_guard fileLock(m_fileMutex);
        m_version = versionOnDisk(m_ref.path()).value_or(m_version);
        std::lock_guard lock(m_mutex);
        ++m_generation;
        m_own = {};
        m_oldAttributes.clear();
        known = m_edits;
        if (!known)
            return;
        Edits edits = left.withChange(before, *known);
        edits.frames = left.frames;
        edits.filters = left.filters;
        m_edits = shared(std::move(edits));
        Edits drawn; // may still stand beside the file, and has to go from there
        drawn.frames = before.frames;
        drawn.filters = before.filters;
        m_stored = shared(std::move(drawn));
    }
    tellChange(*known, *present());
}

std::optional<IVEditingObject::Version> IVEditingObject::versionOnDisk(const fs::path &path) const
{
    struct statx status;
    if (statx(AT_FDCWD, path.c_str(), 0, STATX_BASIC_STATS | STATX_BTIME, &status))
        return std::nullopt;
    const FileIdentity identity = FileIdentity::of(status);
    // Asking brings the reference up to date.
    const bool isValid = (!m_stored && identity == m_ref.identity()) || m_ref.isValid();
    KXFSRef target;
    if (identity != m_ref.identity() && fs::is_symlink(path)) {
        std::error_code isBroken;
        const fs::path place = fs::canonical(path, isBroken);
        m_ref.setTarget(place);
        target = KXFSRef::fsRefForPath(place);
    }
    return Version{identity, status.stx_size,
        status.stx_mtime.tv_sec * 1'000'000'000 + status.stx_mtime.tv_nsec, isValid ? m_ref.succession() : -1,
        target};
}

IVEditingObject::Kinship IVEditingObject::kinshipOf(const Version &version) const
{
    // What took the place of the file that a link led to has a reference of its own.
    const bool isInLine = version.succession == m_version.succession && version.target == m_version.target;
    if (isInLine && version.identity == m_version.identity)
        return Kinship::SameFile;
    if (isInLine && version.succession >= 0 && (!version.target || m_ref.isWatched())) {
        const std::string now = ownValuesIn(m_ref.path()).captureTime;
        std::lock_guard lock(m_mutex);
        const bool isOtherShot = !now.empty() && !m_own.captureTime.empty() && now != m_own.captureTime;
        return isOtherShot ? Kinship::Stranger : Kinship::NewVersion;
    }
    // Memory cards number their files anew at times, and so does a move to another disk.
    const bool isUntouched = version.size == m_version.size && version.contentTime == m_version.contentTime;
    return isUntouched ? Kinship::SameFile : Kinship::Stranger;
}

// The caller holds the file's mutex.
void IVEditingObject::read() const
{
    const fs::path path = m_ref.path();
    const auto found = versionOnDisk(path);
    if (!found && m_stored)
        return; // it has gone, perhaps to another place, which says nothing of its edits
    const Version version = found.value_or(m_version);
    const Kinship kinship = m_stored ? kinshipOf(version) : Kinship::SameFile;
    const bool isStranger = kinship == Kinship::Stranger;
    const Snapshot known = m_stored && !isStranger ? m_stored : shared({});
    StoredEdits stored = StoredEdits::read(path, *known);
    const bool isNewFile = kinship != Kinship::SameFile;
    const OwnValues own = isNewFile ? ownValuesIn(path) : OwnValues();
    // Replaced or moved just now: what was found may be of either file, or of none.
    if (m_stored && found && FileIdentity::ofTarget(path) != version.identity)
        return read();
    m_version = version;
    m_disk = version.identity.device;
    m_isUnread = stored.isUnread;

    std::lock_guard lock(m_mutex);
    // What only the old picture said of itself goes with it. After a save over itself it said what attributes
    // say too: that stays when the new one is silent.
    Edits saidByOld;
    if (own.rating || !m_said.contains(AttributeNames::rating))
        saidByOld.rating = m_own.rating;
    if (!own.keywords.isEmpty() || !m_said.contains(AttributeNames::keywords))
        saidByOld.keywords = m_own.keywords;
    if (!stored.isUnread && (kinship != Kinship::NewVersion || !stored.isEmpty))
        m_said = stored.attributes;
    if (isNewFile)
        m_own = own; // or what only the old one said would count as stored in this one, and then as removed
    if (isStranger) {
        m_oldAttributes.clear();
        ++m_generation;
    }
    complete(stored.edits, stored.isUnread || stored.attributes.contains(AttributeNames::rating));
    const bool lacksEdits = isNewFile && stored.isEmpty;
    if (!lacksEdits) {
        for (const auto &[name, value] : StoredEdits::changes(*known, stored.edits))
            m_oldAttributes.erase(name); // others have changed it since
    }
    m_stored = shared(stored.edits);
    if (!m_edits || isStranger)
        m_edits = m_stored;
    // When another program saved the picture in a new file, without its edits, they are to be saved again.
    else
        m_edits = shared(stored.edits.withChange(lacksEdits ? saidByOld : *known, *m_edits));
}

// The caller holds the mutex.
std::map<QByteArray, QVariant> IVEditingObject::unsavedAttributes() const
{
    auto changes = StoredEdits::changes(*m_stored, *m_edits);
    const auto rating = changes.find(AttributeNames::rating);
    if (rating != changes.end() && !rating->second.isValid() && m_own.rating)
        rating->second = 0.0; // or the picture's own would come back
    // The picture's own keywords may be in no attribute yet, even if the list is as it was.
    if (m_edits->iptc.value(areKeywordsComplete) != m_stored->iptc.value(areKeywordsComplete))
        changes[AttributeNames::keywords] = StoredEdits::value(AttributeNames::keywords, *m_edits);
    for (auto &[name, value] : changes) {
        const auto old = m_oldAttributes.find(name);
        if (old != m_oldAttributes.end() && old->second.meaning == meaningOf(name, *m_edits))
            value = old->second.value;
    }
    return changes;
}

bool IVEditingObject::keepOldAttributes(const fs::path &file, const std::map<QByteArray, QVariant> &changes)
{
    const std::map<QByteArray, QByteArray> present = ExtendedAttributes(file).all();
    bool isTakenBack = false;
    std::lock_guard lock(m_mutex);
    for (const auto &[name, value] : changes) {
        // A label may have told of them, which goes with the first change.
        if (name == AttributeNames::colorTags)
            continue;
        const auto bytes = present.find(name);
        const auto [old, isNew] = m_oldAttributes.try_emplace(name,
            OldAttribute{meaningOf(name, *m_stored),
                bytes != present.end() ? PropertyList::read(bytes->second) : QVariant()});
        isTakenBack |= !isNew && old->second.value == value;
    }
    return isTakenBack;
}

void IVEditingObject::completeCopy(const fs::path &copy) const
{
    std::unique_lock lock(m_mutex);
    const auto changes = unsavedAttributes();
    lock.unlock();
    if (changes.empty())
        return;
    // It has the permissions of the original, which may be why that wasn't written.
    const FileDescriptor file(open(copy.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC));
    const fs::path opened = pathOfOpenFile(file);
    const fs::perms permissions = fs::status(opened).permissions();
    std::error_code hasNone;
    fs::permissions(opened, permissions | fs::perms::owner_write, hasNone);
    ExtendedAttributes(copy).setValues(changes);
    fs::permissions(opened, permissions, hasNone);
}

void IVEditingObject::save()
{
    refresh(); // so that nothing is written over that came from elsewhere
    std::unique_lock fileLock(m_fileMutex);
    const fs::path path = m_ref.path();
    if (SaveHold::holds(path) || path != m_ref.path()) // or it was, a moment ago
        return;
    if (!FileIdentity::ofTarget(path))
        throwFileError("The file is gone", path);
    std::unique_lock lock(m_mutex);
    const Snapshot edits = m_edits;
    const auto changes = unsavedAttributes();
    lock.unlock();

    if (!changes.empty() && m_isUnread)
        throw fs::filesystem_error("Can't read what other programs wrote", path,
            make_error_code(std::errc::operation_not_permitted));
    const bool isTakenBack = !changes.empty() && keepOldAttributes(path, changes);
    if (!changes.empty())
        ExtendedAttributes(path).setValues(changes);
    lock.lock();
    // Another program's version that came meanwhile may have some of the attributes, and lacks the others.
    // Where files have no time of birth, their numbers may change by themselves. One that has moved has all.
    const auto identity = FileIdentity::ofTarget(path);
    const bool isReplaced =
        !changes.empty() && identity && identity->birthTime && identity != m_version.identity;
    m_stored = isReplaced ? shared({}) : edits;
    for (const auto &[name, value] : changes)
        value.isValid() ? void(m_said.insert(name)) : void(m_said.erase(name));
    lock.unlock();
    if (isReplaced) {
        fileLock.unlock();
        return save();
    }
    if (!isTakenBack)
        return;
    // What the picture says of itself counts again, and may be another by now.
    const Snapshot before = present();
    read();
    fileLock.unlock();
    tellChange(*before, *present());
}
