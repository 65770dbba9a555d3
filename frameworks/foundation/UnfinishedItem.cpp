#include "UnfinishedItem.h"

#include <sys/stat.h>

#include "AppleDouble.h"
#include "fileContents.h"
#include "freeNames.h"
#include "programFolders.h"

namespace fs = std::filesystem;

namespace {

// Each item has a note of its own name here, which holds the item's path.
fs::path notesFolder()
{
    return programFolders::cache() / "unfinished";
}

// The copy of a folder from a disc is write-protected like its original.
void unprotect(const fs::path &folder)
{
    if (!isRealFolder(folder))
        return;
    std::error_code error;
    fs::permissions(folder, fs::perms::owner_all, fs::perm_options::add, error);
    for (fs::directory_iterator entry(folder, error), end; entry != end; entry.increment(error))
        unprotect(*entry);
}

void removeItem(const fs::path &item)
{
    unprotect(item);
    std::error_code ignored;
    fs::remove_all(item, ignored);
    fs::remove(AppleDouble::pathFor(item), ignored);
}

bool isThere(const fs::path &item)
{
    std::error_code error;
    return fs::symlink_status(item, error).type() != fs::file_type::not_found;
}

dev_t diskOf(const fs::path &item)
{
    struct stat folder;
    return stat(item.parent_path().c_str(), &folder) ? 0 : folder.st_dev;
}

} // namespace

UnfinishedItem::UnfinishedItem(const fs::path &place)
    : m_path(hiddenSibling(fs::absolute(place)))
    , m_disk(diskOf(m_path))
    , m_note(notesFolder() / m_path.filename())
{
    m_note.write(QByteArray::fromStdString(m_path));
}

UnfinishedItem::~UnfinishedItem()
{
    removeItem(m_path);
    if (isThere(m_path) || (m_disk && diskOf(m_path) != m_disk))
        m_note.leave();
}

void UnfinishedItem::removeLeftovers()
{
    WorkNote::takeUpAll(notesFolder(), [](const WorkNote &note, const QByteArray &text) {
        const fs::path item = text.toStdString();
        // Half a path, as a loss of power leaves it, names something else.
        if (item.filename() != note.name())
            return true;
        const bool wasThere = isThere(item);
        removeItem(item);
        return wasThere && !isThere(item);
    });
}
