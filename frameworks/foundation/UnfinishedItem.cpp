#include "UnfinishedItem.h"

#include <fcntl.h>
#include <sys/file.h>

#include <QtGlobal>

#include "AppleDouble.h"
#include "fileContents.h"
#include "freeNames.h"
#include "programFolders.h"

namespace fs = std::filesystem;

namespace {

// Each item has a note of its own name here. It holds the item's path, and is locked while the item is worked
// on.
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

void removeLeftover(const fs::path &note)
{
    const FileDescriptor lock(open(note.c_str(), O_RDONLY | O_CLOEXEC));
    if (flock(lock, LOCK_EX | LOCK_NB))
        return;
    const fs::path item = fileContents(note).value_or(QByteArray()).toStdString();
    // Half a path, as a loss of power leaves it, names something else.
    if (item.filename() == note.filename()) {
        if (!fs::exists(item.parent_path()))
            return; // the card may come back
        removeItem(item);
    }
    fs::remove(note);
}

} // namespace

// Without a note, the item is made all the same.
UnfinishedItem::UnfinishedItem(const fs::path &place)
    : m_path(hiddenSibling(fs::absolute(place)))
    , m_note(notesFolder() / m_path.filename())
{
    std::error_code ignored;
    fs::create_directories(m_note.parent_path(), ignored);
    m_lock = FileDescriptor(open(m_note.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600));
    if (!flock(m_lock, LOCK_EX))
        (void)!write(m_lock, m_path.c_str(), m_path.native().size());
}

UnfinishedItem::~UnfinishedItem()
{
    removeItem(m_path);
    unlink(m_note.c_str());
}

void UnfinishedItem::removeLeftovers()
{
    std::error_code noNotes;
    for (const fs::directory_entry &note : fs::directory_iterator(notesFolder(), noNotes)) {
        try {
            removeLeftover(note);
        } catch (const fs::filesystem_error &error) {
            qWarning("%s", error.what());
        }
    }
}
