#include "UnfinishedItem.h"

#include <fcntl.h>
#include <sys/stat.h>

#include "AppleDouble.h"
#include "fileContents.h"
#include "freeNames.h"
#include "openFiles.h"
#include "programFolders.h"

namespace fs = std::filesystem;

namespace {

// Each item has a note of its own name here, which holds the item's path.
fs::path notesFolder()
{
    return programFolders::cache() / "unfinished";
}

bool isThere(const fs::path &item)
{
    std::error_code error;
    return fs::symlink_status(item, error).type() != fs::file_type::not_found;
}

// The copy of a folder from a disc is write-protected like its original. Where others may put a link in the
// place of a folder, it must not lead elsewhere.
void unprotect(const fs::path &item)
{
    const FileDescriptor opened(open(item.c_str(), O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
    if (!opened.isOpen())
        return;
    const fs::path folder = pathOfOpenFile(opened);
    std::error_code error;
    fs::permissions(folder, fs::perms::owner_all, fs::perm_options::add, error);
    for (fs::directory_iterator entry(folder, error), end; entry != end; entry.increment(error))
        unprotect(*entry);
}

QByteArray textOf(const FileState &version)
{
    return QByteArray::number(quint64(version.size)) + ' '
        + QByteArray::number(qint64(version.contentTime / FileState::second)) + ' '
        + QByteArray::number(qint64(version.contentTime % FileState::second));
}

// The note has the item's path and, when it swaps names with a file, the name of that one and the versions
// that may vanish. True when nothing is left there.
bool removeItem(const QByteArrayList &told)
{
    const fs::path item = told.first().toStdString();
    if (!isThere(item) && !isThere(AppleDouble::pathFor(item)))
        return true; // as a rule, since it has its place by now
    const auto version = told.size() > 1 ? FileState::ofTarget(item) : std::nullopt;
    if (version && !told.contains(textOf(*version))) {
        renameToFree(item, checkForAvailablePath(item.parent_path() / told[1].toStdString()));
        return true;
    }
    const OpenFolder folder(item.parent_path());
    unprotect(folder / item.filename());
    std::error_code ignored;
    fs::remove_all(folder / item.filename(), ignored);
    fs::remove(AppleDouble::pathFor(folder / item.filename()), ignored);
    return !isThere(item);
}

dev_t diskOf(const FileDescriptor &folder)
{
    struct stat status;
    return fstat(folder, &status) ? 0 : status.st_dev;
}

} // namespace

UnfinishedItem::UnfinishedItem(const fs::path &place)
    : m_path(hiddenSibling(fs::absolute(place)))
    , m_folder(open(m_path.parent_path().c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC))
    , m_disk(diskOf(m_folder))
    , m_told{QByteArray::fromStdString(m_path)}
    , m_note(notesFolder() / m_path.filename())
{
    m_note.write(m_told.first());
}

UnfinishedItem::~UnfinishedItem()
{
    if (m_told.isEmpty())
        return;
    std::error_code noFolder;
    const fs::path folder = fs::read_symlink(pathOfOpenFile(m_folder), noFolder);
    const fs::path item = noFolder ? m_path : folder / m_path.filename();
    m_told.first() = QByteArray::fromStdString(item);
    bool isGone = false;
    try {
        isGone = removeItem(m_told);
    } catch (const fs::filesystem_error &error) {
        qWarning("%s", error.what());
    }
    // Opened to read, since the state of a folder is still told for a second after its share has gone.
    const FileDescriptor present(open(item.parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (!isGone || (m_disk && diskOf(present) != m_disk))
        m_note.leave();
}

void UnfinishedItem::willSwap(const fs::path &file, const FileState &old)
{
    m_told.append(QByteArray::fromStdString(file.filename()));
    m_told.append(textOf(old));
    if (const auto made = FileState::ofTarget(m_path))
        m_told.append(textOf(*made));
    if (!m_note.writeSafely(m_told.join('\0')))
        m_note = WorkNote(); // after a kill, rather a file too many than one too few
}

void UnfinishedItem::removeLeftovers()
{
    WorkNote::takeUpAll(notesFolder(), [](const WorkNote &note, const QByteArray &text) {
        const QByteArrayList told = text.split('\0');
        const fs::path item = told.first().toStdString();
        // Half a path, as a loss of power leaves it, names something else.
        if (item.filename() != note.name())
            return true;
        const bool wasThere = isThere(item);
        return removeItem(told) && wasThere;
    });
}
