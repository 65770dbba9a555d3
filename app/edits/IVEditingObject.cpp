#include "IVEditingObject.h"

#include <chrono>
#include <utility>

#include <fcntl.h>
#include <sys/sysmacros.h>

#include <QThread>

#include "ExtendedAttributes.h"
#include "FileDescriptor.h"
#include "IVEditingManager.h"
#include "ImageNews.h"
#include "PictureEdits.h"
#include "SaveHold.h"
#include "openFiles.h"
#include "text.h"

namespace fs = std::filesystem;
using KXImageIO::PictureMark;

namespace {

// Most files have no edits, and share these.
IVEditingObject::Words shared(StoredEdits edits)
{
    static const auto none = std::make_shared<const StoredEdits>();
    return edits == *none ? none : std::make_shared<const StoredEdits>(std::move(edits));
}

// Other computers and the programs that offer file systems have no device. One that has answers, if only with
// an error.
bool mayFallSilent(uint64_t disk)
{
    return major(disk) == 0;
}

} // namespace

QString IVEditingObject::reasonOfSilence()
{
    return text("The disk doesn't answer.");
}

uint64_t IVEditingObject::disk() const
{
    std::unique_lock lock(m_mutex);
    const uint64_t disk = m_file.identity.device; // a link may lead to another than its own
    lock.unlock();
    return disk ? disk : m_ref.identity().device;
}

IVEditingObject::Words IVEditingObject::present() const
{
    std::lock_guard lock(m_mutex);
    return m_words;
}

IVEditingObject::Words IVEditingObject::words() const
{
    if (const Words words = present())
        return words;
    IVEditingManager &manager = IVEditingManager::defaultEditingManager();
    const auto self = std::const_pointer_cast<IVEditingObject>(shared_from_this());
    if (QThread::currentThread() == manager.thread() && mayFallSilent(disk()))
        return manager.readInTime(self) ? present() : shared({});
    {
        std::lock_guard fileLock(m_fileMutex);
        if (const Words words = present())
            return words;
        readAgain();
        std::lock_guard lock(m_mutex);
        if (!m_words)
            m_words = m_known = shared({});
    }
    if (hasChanges()) // the file has lost them
        manager.saveAtOnce(self);
    return present();
}

Edits IVEditingObject::edits() const
{
    const Words words = this->words();
    std::unique_lock lock(m_mutex);
    const OwnValues own = m_own;
    lock.unlock();
    return words->over(own);
}

IVEditingObject::Change IVEditingObject::change(const std::function<void(Edits &)> &change)
{
    return changeWords(false, [&](const StoredEdits &words, const OwnValues &own) {
        Edits wanted = words.over(own);
        change(wanted);
        wanted.tidy();
        return words.changedTo(wanted, own);
    });
}

void IVEditingObject::replay(const Words &from, const Words &to)
{
    changeWords(
        true, [&](const StoredEdits &words, const OwnValues &) { return to->withChange(*from, words); });
}

IVEditingObject::Change IVEditingObject::changeWords(
    bool isReplay, const std::function<StoredEdits(const StoredEdits &, const OwnValues &)> &change)
{
    for (;;) {
        const Words before = words();
        // Without the edits that there are, a change might wipe them out.
        if (!present()) {
            ImageNews::shared().reportSavingFailed(m_ref, reasonOfSilence());
            return {before, before};
        }
        std::unique_lock lock(m_mutex);
        const OwnValues own = m_own;
        lock.unlock();
        const Words after = shared(change(*before, own));
        if (*after == *before)
            return {before, before};
        lock.lock();
        if (m_words != before)
            continue;
        m_isReplay = isReplay && (m_isReplay || *m_words == *m_known);
        m_words = after;
        lock.unlock();
        tellChange(before->over(own));
        return {before, after};
    }
}

void IVEditingObject::tellChange(const Edits &before)
{
    const Edits now = edits();
    if (!now.looksLike(before))
        ImageNews::shared().reportLookChanged(m_ref);
    if (!now.readsLike(before))
        ImageNews::shared().reportMetadataChanged(m_ref);
    if (hasChanges())
        IVEditingManager::defaultEditingManager().registerModifiedEditingObject(shared_from_this());
}

bool IVEditingObject::hasChanges() const
{
    std::lock_guard lock(m_mutex);
    return m_words && (m_isIncomplete || (m_words != m_known && *m_words != *m_known));
}

bool IVEditingObject::isNewChange(int64_t changeTime) const
{
    std::lock_guard lock(m_mutex);
    return m_file.changeTime && m_file.changeTime != changeTime;
}

FileState IVEditingObject::file() const
{
    std::lock_guard lock(m_mutex);
    return m_file;
}

bool IVEditingObject::isIncomplete() const
{
    std::lock_guard lock(m_mutex);
    return m_isIncomplete;
}

bool IVEditingObject::isOnlyIncomplete() const
{
    std::lock_guard lock(m_mutex);
    return m_isIncomplete && m_words && (m_words == m_known || *m_words == *m_known);
}

// Under the file's mutex, so that of two who tell the same, neither goes on before the edits have it.
bool IVEditingObject::setOwnValues(
    const OwnValues &values, const PictureState &version, int64_t takenAt, Source source)
{
    Edits before;
    bool wasAsked = false;
    bool isRead = false;
    {
        std::lock_guard fileLock(m_fileMutex);
        if (PictureState::of(m_ref.path()) != version)
            return false;
        PictureMark seen{.time = takenAt};
        if (!m_picture && takenAt && source == Source::File)
            seen.pixels = PictureEdits::pixelsOf(m_ref.path());
        const bool mayBeFound =
            !m_picture && IVEditingManager::defaultEditingManager().ledger().mayKnow(seen);
        std::unique_lock lock(m_mutex);
        if (m_own == values && !mayBeFound && (!m_words || version.picture == m_file))
            return true;
        lock.unlock();
        wasAsked = present() != nullptr;
        if (wasAsked)
            before = edits();
        lock.lock();
        m_own = values;
        lock.unlock();
        isRead = mayBeFound || (wasAsked && version.picture != m_file);
        if (isRead)
            readAgain(seen);
        if (mayBeFound && !m_picture && source == Source::File)
            IVEditingManager::defaultEditingManager().findLater(shared_from_this(), seen);
    }
    if (wasAsked)
        tellChange(before);
    // It may lack the edits, which only this program has then.
    if (isRead && hasChanges())
        IVEditingManager::defaultEditingManager().saveAtOnce(shared_from_this());
    return true;
}

void IVEditingObject::refresh(const PictureMark &seen)
{
    Edits before;
    {
        std::lock_guard fileLock(m_fileMutex);
        // On its way, a file may be found half gone, and would count as another when it arrives.
        if (!present() || SaveHold::holds(m_ref.path()))
            return;
        before = edits();
        readAgain(seen);
    }
    tellChange(before);
}

void IVEditingObject::pixelsReplaced(const Edits &before, const Edits &left, const OwnValues &own)
{
    Edits seen;
    {
        std::lock_guard fileLock(m_fileMutex);
        std::lock_guard lock(m_mutex);
        ++m_generation;
        m_readTime = 0; // the new file may have been begun before
        const OwnValues old = std::exchange(m_own, own);
        if (!m_words)
            return;
        seen = m_words->over(old);
        Edits now = left.withChange(before, seen);
        now.frames = left.frames;
        now.filters = left.filters;
        m_known = shared(StoredEdits().changedTo(left, {})); // or nobody would see what is taken away
        m_words = shared(m_known->changedTo(now, own));
        m_isReplay = false;
        m_isIncomplete = true; // for all that is known, until the file was read again
    }
    tellChange(seen);
}

// What can't be read says nothing.
void IVEditingObject::readAgain(const PictureMark &seen) const
{
    try {
        read(seen);
    } catch (const fs::filesystem_error &) {
    }
}

// None when the file has gone, perhaps to another place: that says nothing of its edits either.
std::optional<PictureEdits> IVEditingObject::read(const PictureMark &seen) const
{
    const fs::path path = m_ref.path();
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    std::optional<PictureEdits> found =
        PictureEdits::read(path, IVEditingManager::defaultEditingManager().ledger(), seen);
    if (!found)
        return found;
    if (found->file.identity != m_ref.identity() && fs::is_symlink(path)) {
        std::error_code isBroken;
        m_ref.setTarget(fs::canonical(path, isBroken));
    }
    if (found->entry.since && !found->entry.mark)
        IVEditingManager::defaultEditingManager().markSoon(m_ref);
    const int unmountings = m_ref.unmountings();
    // Another program's version of the picture is younger than what stood there before.
    const int64_t birthTime = found->file.identity.birthTime;
    const bool isNeighbour = !m_file.isSameFile(found->file) && birthTime && birthTime < m_readTime;
    // What isn't noted may have gone with its volume, or been replaced by the user's will.
    const bool isAnother = !m_file.hasSameContent(found->file)
        && (m_picture && found->noted ? m_picture != found->entry.picture
                                      : m_picture || m_unmountings != unmountings || isNeighbour);
    m_readTime = std::chrono::nanoseconds(now).count() - FileState::clockTick;
    m_unmountings = unmountings;
    m_picture = found->entry.picture;

    // What others have changed. Our own may come back a little different, such as a text without its control
    // characters.
    const Words known = m_known && *m_known == found->edits ? m_known
        : m_known && !isAnother ? shared(m_known->withChange(m_known->asRead(), found->edits))
                                : shared(found->edits);
    std::unique_lock lock(m_mutex);
    if (isAnother)
        ++m_generation;
    const bool hasUnsaved = m_words && *m_words != *m_known;
    const Change astray = hasUnsaved && isAnother ? Change{m_known, m_words} : Change();
    m_words = !hasUnsaved || isAnother ? known
        : m_isReplay                   ? shared(m_words->withChange(*m_known, *known))
                                       : shared(known->withChange(*m_known, *m_words));
    m_known = known;
    m_isIncomplete = !found->isArriving && found->stored != found->edits;
    const FileState before = std::exchange(m_file, found->file);
    lock.unlock();
    if (astray)
        IVEditingManager::defaultEditingManager().follow(path.parent_path(), before, astray);
    return found;
}

// Writes what the file lacks and looks again, until nothing is missing: others may write at the same moment,
// or put another file there.
IVEditingObject::Change IVEditingObject::save()
{
    const Edits before = edits();
    Change change;
    {
        std::lock_guard fileLock(m_fileMutex);
        const fs::path path = m_ref.path();
        PictureLedger &ledger = IVEditingManager::defaultEditingManager().ledger();
        constexpr int mostAttempts = 10;
        Words wanted;
        for (int attempt = 1;; ++attempt) {
            if (SaveHold::holds(path) || path != m_ref.path()) // or it was, a moment ago
                return {};
            const std::optional<PictureEdits> found = read();
            if (!found)
                throw fs::filesystem_error(
                    "The file is gone", path, make_error_code(std::errc::no_such_file_or_directory));
            const Words words = present();
            change = {change.before ? change.before : m_known, words};
            if (found->isArriving && !hasChanges())
                break;
            if (!wanted || *wanted != *words)
                attempt = 1; // somebody goes on changing them
            wanted = words;
            const auto missing = StoredEdits::changes(found->stored, *words);
            if (missing.empty() || attempt == mostAttempts) {
                found->note(path, ledger);
                std::lock_guard lock(m_mutex);
                m_known = words;
                m_isIncomplete = false;
                break;
            }
            if (!found->write(path, missing, ledger))
                continue;
            std::lock_guard lock(m_mutex);
            m_known = words;
            m_isIncomplete = true; // for all that is known, until it was read again
        }
    }
    tellChange(before);
    return change;
}

void IVEditingObject::completeCopy(const fs::path &copy) const
{
    std::unique_lock lock(m_mutex);
    const Words words = m_words;
    const Words known = m_isIncomplete ? shared({}) : m_known;
    lock.unlock();
    if (!hasChanges())
        return;
    // It has the permissions of the original, which may be why that wasn't written.
    const FileDescriptor file(open(copy.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC));
    const fs::path opened = pathOfOpenFile(file);
    const fs::perms permissions = fs::status(opened).permissions();
    std::error_code hasNone;
    fs::permissions(opened, permissions | fs::perms::owner_write, hasNone);
    const StoredEdits held = StoredEdits::read(copy);
    ExtendedAttributes(copy).setValues(StoredEdits::changes(held, held.withChange(*known, *words)));
    fs::permissions(opened, permissions, hasNone);
}
