#include "PictureEdits.h"

#include <algorithm>
#include <chrono>
#include <set>
#include <tuple>
#include <vector>

#include <fcntl.h>
#include <stdio.h>

#include <QDataStream>
#include <QIODevice>

#include "AppleDouble.h"
#include "AttributeNames.h"
#include "CrashReporter.h"
#include "ExtendedAttributes.h"
#include "PropertyList.h"
#include "SaveHold.h"
#include "SystemAttributes.h"
#include "freeNames.h"
#include "trustedLinks.h"

namespace fs = std::filesystem;
using KXImageIO::PictureMark;

namespace {

using Attributes = StoredEdits::Attributes;
using Entry = PictureLedger::Entry;

fs::path placeOf(const fs::path &path)
{
    std::error_code isBroken;
    return fs::is_symlink(path, isBroken) && fs::exists(path, isBroken) ? trustedLinks::resolved(path) : path;
}

// False where nobody knows.
bool isOlderThanEdits(const FileState &file, const Entry &noted)
{
    return file.identity.birthTime && file.identity.birthTime < noted.since;
}

bool isStillAt(const fs::path &place, const FileState &file)
{
    const std::optional<FileState> now = FileState::ofTarget(place);
    return now && now->identity == file.identity;
}

PictureMark markOf(const fs::path &file)
{
    const CrashReporter::Decoding decoding(file);
    return decoding.hasCrashedBefore() ? PictureMark() : PictureMark::of(file);
}

QByteArray textOf(const PictureMark &mark)
{
    return QByteArray::number(qint64(mark.time)) + ' ' + QByteArray::number(quint64(mark.pixels));
}

std::optional<PictureMark> ownerIn(const QByteArray &text)
{
    const QByteArrayList numbers = text.split(' ');
    return numbers.size() == 2
        ? std::optional(PictureMark{.time = numbers[0].toLongLong(), .pixels = numbers[1].toULongLong()})
        : std::nullopt;
}

// The ledger has a row for each picture that was looked at, and one large file may stand beside all of them.
constexpr qsizetype mostNoted = 1 << 17;

QByteArray packed(const Attributes &attributes)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    for (const auto &[name, value] : attributes) {
        if (bytes.size() + value.size() <= mostNoted)
            stream << name << value;
    }
    return bytes;
}

Attributes unpacked(const QByteArray &bytes)
{
    Attributes attributes;
    QDataStream stream(bytes);
    while (!stream.atEnd() && stream.status() == QDataStream::Ok) {
        QByteArray name;
        stream >> name;
        stream >> attributes[name];
    }
    return attributes;
}

// Many get their first edits in the same moment, and whoever looks at one meanwhile has to find the same.
int64_t pictureOf(const FileState &file)
{
    return int64_t(qHashMulti(0, file.identity.inode, file.identity.birthTime));
}

// Where the picture of a file has been noted. Others may have given it another time, but then its pixels have
// to be beyond doubt.
std::vector<PictureLedger::Relative> relativesOf(
    const fs::path &file, const PictureMark &mark, PictureLedger &ledger)
{
    auto relatives = ledger.relativesOf(file, mark);
    if (!relatives.empty() && relatives.front().entry.mark->time != mark.time) {
        const CrashReporter::Decoding decoding(file);
        if (decoding.hasCrashedBefore() || !PictureMark::hasUnmistakablePixels(file))
            return {};
    }
    return relatives;
}

// For a file with other pixels than those that were noted at its place. Most likely they were edited, unless
// the file is older than the first edits, or the pixels are known from elsewhere: then it is a neighbour.
bool isAnotherPicture(const fs::path &place, const FileState &file, const PictureMark &mark,
    const Entry &noted, PictureLedger &ledger)
{
    return isOlderThanEdits(file, noted) || mark.hasOtherTime(*noted.mark)
        || std::ranges::any_of(relativesOf(place, mark, ledger),
            [&](const PictureLedger::Relative &relative) { return relative.entry.picture != noted.picture; });
}

// What is found at a place.
struct Found {
    FileState file;
    Attributes inside = {};
    Attributes beside = {};
    std::optional<PictureMark> besideOwner = {};
    int64_t besideTime = 0;

    static std::optional<Found> at(const fs::path &place)
    {
        const std::optional<FileState> file = FileState::ofTarget(place);
        if (!file)
            return std::nullopt;
        Found found{*file};
        AppleDouble beside(place);
        found.beside = StoredEdits::partOf(beside.attributes);
        if (!found.beside.empty()) {
            found.besideOwner = ownerIn(beside.attributes[AttributeNames::picture]);
            if (const auto written = FileState::ofTarget(AppleDouble::pathFor(place)))
                found.besideTime = written->contentTime;
        }
        found.inside = StoredEdits::partOf(SystemAttributes::readAll(place));
        return found;
    }

    bool hasAttributes() const { return !inside.empty() || !beside.empty(); }
};

// Whose the attributes are that were found, by what the ledger has noted.
class Judgement {
public:
    Judgement(
        const fs::path &place, const Found &found, const std::optional<Entry> &noted, PictureLedger &ledger)
        : m_place(place)
        , m_found(found)
        , m_noted(noted)
        , m_ledger(ledger)
        , m_isSameFile(noted && noted->file.isSameFile(found.file))
        , m_isUnchanged(m_isSameFile && noted->file.hasSameContent(found.file))
        , m_isAnother(isAnother())
        , m_isBesideOwn(isBesideOwn())
    {
    }

    PictureEdits edits() const
    {
        PictureEdits result{.place = m_place,
            .file = m_found.file,
            .stored = StoredEdits::of(own()),
            .isBesideOthers = m_found.besideTime && !m_isBesideOwn};
        result.edits = result.stored;
        if (!m_noted || m_isUnchanged)
            return result;
        const StoredEdits noted = StoredEdits::of(unpacked(m_noted->attributes));
        const bool areLost = !m_isSameFile && own().empty();
        result.isArriving = areLost && isUnreadable();
        if (m_isAnother) {
            // Written over the old one, it has kept those.
            if (m_isSameFile)
                result.edits = StoredEdits().withChange(noted, result.stored);
            return result;
        }
        if (areLost)
            result.edits = noted;
        if (!result.isArriving && (m_isSameFile || areLost) && m_noted->mark
            && mark().hasOtherShape(*m_noted->mark)) {
            StoredEdits fitting = result.edits;
            fitting.edits.discardEditingChanges(); // they were made for other pixels
            result.edits = fitting.withChange(noted, result.edits); // but for those that came since
        }
        return result;
    }

    // That of the picture, should it stand where another one was noted.
    PictureMark markOfOther() const
    {
        const bool isOther = !m_isSameFile && m_noted->mark && mark().hasOtherPixels(*m_noted->mark);
        return isOther ? mark() : PictureMark();
    }

    // What the ledger is to say from now on.
    Entry entry() const
    {
        const int64_t begin = m_isBesideOwn ? m_found.besideTime : m_found.file.changeTime;
        Entry entry{.file = m_found.file,
            .mark = isUnreadable() || (!m_mark && m_isUnchanged) ? m_noted->mark : m_mark,
            .since = m_noted && !m_isAnother ? m_noted->since : begin,
            .attributes = packed(own()),
            .besideTime = m_found.besideTime,
            .isBesideOwn = m_isBesideOwn,
            .edited = m_noted && !m_isAnother ? m_noted->edited : 0};
        entry.picture = m_isAnother && mark().pixels ? int64_t(mark().pixels)
            : m_noted && !m_isAnother                ? m_noted->picture
                                                     : pictureOf(m_found.file);
        // A file that is half written doesn't tell all, and some programs leave out the time.
        if (entry.mark && m_noted && m_noted->mark && !m_isAnother) {
            for (const auto part : {&PictureMark::pixels, &PictureMark::shape}) {
                if (!(*entry.mark.*part))
                    *entry.mark.*part = *m_noted->mark.*part;
            }
            if (!entry.mark->time)
                entry.mark->time = m_noted->mark->time;
            if (!entry.mark->fraction)
                entry.mark->fraction = m_noted->mark->fraction;
        }
        return entry;
    }

private:
    // Reads the picture only where that can make a difference.
    const PictureMark &mark() const
    {
        if (!m_mark)
            m_mark = m_isUnchanged && m_noted->mark ? *m_noted->mark : markOf(m_place);
        return *m_mark;
    }

    // Most of it is still to come, or it is damaged: that says nothing of the picture.
    bool isUnreadable() const
    {
        return m_noted && !m_isUnchanged && m_noted->mark && m_noted->mark->pixels && !mark().pixels;
    }

    bool isAnother() const
    {
        if (!m_noted || m_isUnchanged)
            return false;
        if (!m_noted->mark) // it was edited only just now
            return !m_isSameFile && isOlderThanEdits(m_found.file, *m_noted);
        if (!mark().hasOtherPixels(*m_noted->mark))
            return false;
        return m_isSameFile ? mark().hasOtherTime(*m_noted->mark)
                            : isAnotherPicture(m_place, m_found.file, mark(), *m_noted, m_ledger);
    }

    // Deleted pictures leave theirs behind, and cameras give the next ones the same names.
    bool isBesideOwn() const
    {
        constexpr std::chrono::seconds day = std::chrono::days(1);
        if (m_found.beside.empty())
            return false;
        if (m_isUnchanged && m_noted->besideTime == m_found.besideTime)
            return m_noted->isBesideOwn;
        const auto &owner = m_found.besideOwner;
        if (m_isAnother)
            return owner ? owner->pixels == mark().pixels : packed(m_found.beside) != m_noted->attributes;
        if (owner)
            return !mark().hasOtherPixels(*owner) || !mark().hasOtherTime(*owner);
        return !mark().time || m_found.besideTime / 1'000'000'000 + day.count() >= mark().time;
    }

    // What stands beside the file is newer: it got there because the file refused it.
    Attributes own() const
    {
        Attributes attributes = m_isBesideOwn ? m_found.beside : Attributes();
        attributes.insert(m_found.inside.begin(), m_found.inside.end());
        return attributes;
    }

    const fs::path &m_place;
    const Found &m_found;
    const std::optional<Entry> &m_noted;
    PictureLedger &m_ledger;
    mutable std::optional<PictureMark> m_mark;
    const bool m_isSameFile;
    const bool m_isUnchanged;
    const bool m_isAnother;
    const bool m_isBesideOwn;
};

} // namespace

// False when what stands beside a file that others have moved stays where it is. What stood beside its new
// name goes the other way: they may have exchanged two pictures.
static bool bringAttributes(const fs::path &from, const fs::path &to, PictureLedger &ledger)
{
    const fs::path attributes = AppleDouble::pathFor(from);
    const fs::path place = AppleDouble::pathFor(to);
    if (!isTaken(attributes))
        return false;
    try {
        if (!isTaken(place))
            renameToFree(attributes, place);
        else if (renameat2(AT_FDCWD, attributes.c_str(), AT_FDCWD, place.c_str(), RENAME_EXCHANGE))
            return false;
    } catch (const fs::filesystem_error &) {
        return false;
    }
    ledger.exchanged(from, to);
    return true;
}

// The same file, as opposed to a new version.
static bool followFile(const fs::path &to, const FileState &file, PictureLedger &ledger)
{
    for (const PictureLedger::Relative &relative : ledger.relativesOf(to, file)) {
        const auto left = FileState::ofTarget(relative.place);
        if (!relative.place.empty() && !(left && left->isSameFile(file)))
            return bringAttributes(relative.place, to, ledger);
    }
    return false;
}

enum class Whereabouts { Here, PerhapsElsewhere, Elsewhere };

// Of the picture that was noted.
static Whereabouts whereaboutsOf(const PictureLedger::Relative &relative, PictureLedger &ledger)
{
    using enum Whereabouts;
    if (relative.place.empty())
        return Here;
    const auto now = FileState::ofTarget(relative.place);
    if (!now || relative.entry.file.isSameFile(*now))
        return now ? Here : Elsewhere;
    const PictureMark mark = markOf(relative.place);
    if (!mark.hasOtherPixels(*relative.entry.mark))
        return Here;
    return isAnotherPicture(relative.place, *now, mark, relative.entry, ledger) ? Elsewhere
                                                                                : PerhapsElsewhere;
}

// A picture without edits may be one that others have saved under another name, moved or copied without its
// attributes. Then what is noted of it comes along, in place of what was noted there. False when nobody knows
// it.
static bool followPicture(const fs::path &to, const FileState &file, PictureMark mark,
    const std::optional<Entry> &known, PictureLedger &ledger)
{
    if (!ledger.mayKnow(mark))
        return false;
    if (!mark.pixels)
        mark.pixels = PictureEdits::pixelsOf(to);
    const auto relatives = relativesOf(to, mark, ledger);
    if (relatives.empty())
        return false;
    const PictureLedger::Relative *origin = nullptr;
    bool isOlder = false, isNewVersion = false;
    const auto lastChange = [](const Entry &noted) { // earlier versions didn't note when that was
        return std::tuple(noted.edited, !noted.attributes.isEmpty(), noted.since);
    };
    for (const PictureLedger::Relative &relative : relatives) {
        const Entry &noted = relative.entry;
        if (noted.file.isSameFile(file))
            return false; // somebody has removed its attributes
        // Whoever copied the picture before it was edited wants to keep it as it was. Once that copy is saved
        // anew, its age doesn't tell any more. But a new copy is like the picture, or has taken its place.
        if (isOlderThanEdits(file, noted)) {
            isOlder = true;
            continue;
        }
        const bool isCopy = noted.file.size == file.size && noted.mark->time == mark.time;
        isNewVersion = isNewVersion || isCopy || whereaboutsOf(relative, ledger) != Whereabouts::Here;
        if (!origin || lastChange(noted) > lastChange(origin->entry))
            origin = &relative; // of several copies, what the user said last
    }
    if (!isNewVersion) {
        if (!isOlder) { // the picture may leave its place later
            const Entry copy{.file = file, .mark = markOf(to)};
            if (known ? known->isAwaiting() && *known != copy : copy.mark->pixels != 0)
                ledger.note(to, known, copy);
            return false;
        }
        origin = nullptr;
    }
    const bool hasMoved = origin && whereaboutsOf(*origin, ledger) == Whereabouts::Elsewhere;
    if (hasMoved && bringAttributes(origin->place, to, ledger))
        return true;
    Entry entry = origin ? origin->entry : relatives.front().entry;
    entry.mark->time = mark.time;
    entry.besideTime = 0;
    entry.isBesideOwn = false;
    if (origin) {
        entry.file = {}; // a new version, which lacks its attributes
    } else {
        entry.file = file; // noted to be without, also when it is saved anew
        entry.attributes = {};
        entry.edited = 0;
    }
    ledger.note(to, known, entry);
    if (hasMoved)
        ledger.left(origin->place, origin->entry);
    return true;
}

std::optional<PictureEdits> PictureEdits::read(
    const fs::path &path, PictureLedger &ledger, const PictureMark &seen)
{
    constexpr int mostAttempts = 20; // some file systems number a file anew each time
    for (int attempt = 1;; ++attempt) {
        const fs::path place = placeOf(path);
        const std::optional<Found> found = Found::at(place);
        if (!found)
            return std::nullopt;
        const std::optional<Entry> row = ledger.find(place, found->file);
        const bool isKnown = row && row->file.isSameFile(found->file);
        const bool isAwaiting = row && row->isAwaiting();
        const std::optional<Entry> noted = isAwaiting ? std::nullopt : row;
        if (!isKnown && found->inside.empty() && followFile(place, found->file, ledger))
            continue;
        const Judgement judgement(place, *found, noted, ledger);
        if (!found->hasAttributes()) {
            const PictureMark mark = noted               ? judgement.markOfOther()
                : isAwaiting && row->file == found->file ? *row->mark
                                                         : seen;
            if (followPicture(place, found->file, mark, row, ledger) && attempt < mostAttempts)
                continue;
            if (!noted)
                return PictureEdits{.place = place, .file = found->file, .entry = {.file = found->file}};
        }
        // Replaced just now: what was found may be of either file.
        if (!isStillAt(place, found->file) && attempt < mostAttempts)
            continue;
        PictureEdits result = judgement.edits();
        result.noted = row;
        result.entry = result.isArriving && noted ? *noted : judgement.entry();
        if (result.edits != result.stored || result.note(path, ledger))
            return result;
    }
}

bool PictureEdits::note(const fs::path &path, PictureLedger &ledger) const
{
    // It counts as edited by others, but may be a neighbour that was given its name and time: then the noted
    // one is still to be found by its traces.
    const bool hasOtherPixels = noted && noted->mark && entry.mark && !noted->file.isSameFile(entry.file)
        && noted->picture == entry.picture && entry.mark->hasOtherPixels(*noted->mark);
    if (hasOtherPixels)
        ledger.left(place, *noted);
    if (noted != entry && !ledger.note(place, hasOtherPixels ? std::nullopt : noted, entry))
        return false;
    // Some programs put a file in the place of a link.
    if (place != path)
        ledger.note(path, ledger.find(path), entry);
    return true;
}

bool PictureEdits::write(
    const fs::path &path, const std::map<QByteArray, QVariant> &changes, PictureLedger &ledger) const
{
    if (isBesideOthers)
        fs::remove(AppleDouble::pathFor(place));
    const bool isWritten = ExtendedAttributes(place).setValues(
        changes, [this](const fs::path &opened) { return isStillAt(opened, file); },
        [&] { return textOf(markOf(place)); });
    if (!isWritten)
        return false;
    // Now, since another program's version may have taken the file's place already.
    PictureEdits written = *this;
    Attributes attributes = unpacked(entry.attributes);
    for (const auto &[name, value] : changes) {
        if (value.isValid())
            attributes[name] = PropertyList::toBinary(value);
        else
            attributes.erase(name);
    }
    written.entry.attributes = packed(attributes);
    if (!written.entry.picture)
        written.entry.picture = pictureOf(file);
    if (const auto now = FileState::ofTarget(place); now && now->identity == file.identity) {
        if (!noted || noted->isAwaiting()) // its neighbours are older than the first edits
            written.entry.since = now->changeTime;
        if (!noted || noted->attributes != written.entry.attributes) // else they only come back
            written.entry.edited = now->changeTime;
    }
    while (!written.note(path, ledger)) { // somebody has looked at the picture meanwhile
        written.noted = ledger.find(place, file);
        if (written.noted && written.noted->file == entry.file)
            written.entry.mark = written.noted->mark;
    }
    return true;
}

void PictureEdits::expect(
    const fs::path &path, const fs::path &version, const Attributes &attributes, PictureLedger &ledger)
{
    const auto old = FileState::ofTarget(path);
    std::optional<Entry> noted;
    Entry next;
    do {
        noted = ledger.find(path);
        next = {.file = FileState::ofTarget(version).value_or(FileState()),
            .mark = markOf(version),
            .since = noted ? noted->since
                : old      ? old->changeTime
                           : 0,
            .attributes = packed(attributes),
            .edited = noted ? noted->edited : 0};
        next.picture = noted ? noted->picture : pictureOf(old.value_or(next.file));
    } while (!ledger.note(path, noted, next));
}

fs::path PictureEdits::successorOf(const fs::path &path, const FileState &gone, PictureLedger &ledger)
{
    const std::optional<Entry> noted = ledger.findLeft(path, gone);
    if (!noted || !noted->mark)
        return {};
    for (const auto &[entry, place] : ledger.relativesOf(path, {.pixels = noted->mark->pixels})) {
        const bool isNewer = entry.file.identity.birthTime > gone.changeTime; // else it is a copy
        const auto now = FileState::ofTarget(place);
        if (isNewer && entry.picture == noted->picture && now && now->isSameFile(entry.file))
            return place;
    }
    return {};
}

uint64_t PictureEdits::pixelsOf(const fs::path &file)
{
    const CrashReporter::Decoding decoding(file);
    return decoding.hasCrashedBefore() ? 0 : PictureMark::pixelsOf(file);
}

void PictureEdits::mark(const fs::path &path, PictureLedger &ledger)
{
    const fs::path place = placeOf(path);
    const auto isAsNoted = [&](const std::optional<Entry> &noted) {
        const std::optional<FileState> now = FileState::ofTarget(place);
        return noted && now && noted->file.isSameFile(*now) && noted->file.hasSameContent(*now);
    };
    for (const fs::path &row : std::set{place, path}) {
        const std::optional<Entry> noted = ledger.find(row);
        if (!isAsNoted(noted) || noted->mark)
            continue;
        Entry marked = *noted;
        marked.mark = markOf(place);
        if (!isAsNoted(noted))
            continue;
        ledger.note(row, noted, marked);
        // Others have moved it here. Should it return to a place, what it had there before is out of date.
        for (const auto &[entry, before] : ledger.relativesOf(row, *marked.mark)) {
            const bool hasLeft =
                entry.file.isSameFile(marked.file) && !before.empty() && !FileState::ofTarget(before);
            if (hasLeft && !SaveHold::holds(before)) // else it is on its way, and the row will follow
                ledger.left(before, entry);
        }
    }
}
