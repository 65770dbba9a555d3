#include "IVEditingObject.h"

#include "ExtendedAttributes.h"
#include "IVEditingManager.h"
#include "ImageNews.h"
#include "SaveHold.h"
#include "StoredEdits.h"
#include "fileError.h"
#include "keywords.h"

namespace fs = std::filesystem;

namespace {

const QString textKeywords = "Exif.IPTC.Keywords";
// Set to 2 once the keywords hold those of the picture, so that they can be removed.
const QString areKeywordsComplete = "FKeywords";

// Most files have no edits, and share these.
std::shared_ptr<const Edits> shared(Edits edits)
{
    static const auto none = std::make_shared<const Edits>();
    return edits == *none ? none : std::make_shared<const Edits>(std::move(edits));
}

} // namespace

IVEditingObject::Snapshot IVEditingObject::present() const
{
    std::lock_guard lock(m_mutex);
    return m_edits;
}

IVEditingObject::Snapshot IVEditingObject::snapshot() const
{
    if (const Snapshot edits = present())
        return edits;
    std::lock_guard fileLock(m_fileMutex);
    if (!present())
        read();
    return present();
}

Edits IVEditingObject::change(const std::function<void(Edits &)> &change)
{
    for (;;) {
        const Snapshot before = snapshot();
        Edits now = *before;
        change(now);
        now.tidy();
        if (now == *before)
            return now;
        {
            std::lock_guard lock(m_mutex);
            if (m_edits != before)
                continue;
            if (now.keywords != before->keywords && !keywordsElsewhere(now).isEmpty())
                now.iptc[areKeywordsComplete] = 2;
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
    // Sliders are dragged, so what draws is written a little later.
    IVEditingManager &manager = IVEditingManager::defaultEditingManager();
    manager.registerModifiedEditingObject(shared_from_this());
    if (!after.readsLike(before))
        manager.saveSoon();
}

bool IVEditingObject::hasChanges() const
{
    std::lock_guard lock(m_mutex);
    return m_edits && *m_edits != *m_stored;
}

// Under the file's mutex, so that of two who tell the same, neither goes on before the edits have it.
void IVEditingObject::setOwnValues(const OwnValues &values)
{
    Snapshot before;
    {
        std::lock_guard fileLock(m_fileMutex);
        std::unique_lock lock(m_mutex);
        before = m_edits;
        if (std::exchange(m_own, values) == values || !before)
            return;
        lock.unlock();
        read();
    }
    tellChange(*before, *present());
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
        if (!before)
            return;
        read();
    }
    tellChange(*before, *present());
}

void IVEditingObject::readAnew()
{
    Snapshot before;
    {
        std::lock_guard fileLock(m_fileMutex);
        std::unique_lock lock(m_mutex);
        before = std::exchange(m_edits, nullptr);
        m_stored = nullptr;
        m_own = {};
        lock.unlock();
        if (!before)
            return;
        read();
    }
    tellChange(*before, *present());
}

// The caller holds the file's mutex.
void IVEditingObject::read() const
{
    const Snapshot known = m_stored ? m_stored : shared({});
    const fs::path path = m_ref.path();
    StoredEdits found = StoredEdits::read(path, *known);
    const FileIdentity identity = FileIdentity::ofTarget(path).value_or(m_identity);
    const bool isNewVersion = m_stored && identity != m_identity;
    m_identity = identity;
    m_unreadable = found.unreadable;

    std::lock_guard lock(m_mutex);
    complete(found.edits, found.hasRating);
    m_stored = shared(found.edits);
    if (!m_edits)
        m_edits = m_stored;
    // When another program saved the picture in a new file, without its edits, they are to be saved again.
    else if (!isNewVersion || !found.isEmpty)
        m_edits = shared(found.edits.withChange(*known, *m_edits));
}

void IVEditingObject::save()
{
    refresh(); // so that nothing is written over that came from elsewhere
    std::lock_guard fileLock(m_fileMutex);
    const fs::path path = m_ref.path();
    if (SaveHold::holds(path) || path != m_ref.path()) // or it was, a moment ago
        return;
    if (!FileIdentity::ofTarget(path))
        throwFileError("The file is gone", path);
    std::unique_lock lock(m_mutex);
    const Snapshot edits = m_edits;
    auto changes = StoredEdits::changes(*m_stored, *edits);
    const auto rating = changes.find(AttributeNames::rating);
    if (rating != changes.end() && !rating->second.isValid() && m_own.rating)
        rating->second = 0.0; // or the picture's own would come back
    lock.unlock();

    const bool isBlocked =
        std::erase_if(changes, [this](const auto &change) { return m_unreadable.contains(change.first); });
    if (!changes.empty())
        ExtendedAttributes(path).setValues(changes);
    if (isBlocked)
        throw fs::filesystem_error("Can't read what other programs wrote", path,
            make_error_code(std::errc::operation_not_permitted));
    lock.lock();
    m_stored = edits;
}
