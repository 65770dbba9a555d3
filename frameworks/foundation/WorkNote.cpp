#include "WorkNote.h"

#include <fcntl.h>
#include <random>
#include <string>
#include <sys/file.h>

#include "fileContents.h"

namespace fs = std::filesystem;

namespace {

// By then, nobody waits for that disk.
constexpr std::chrono::days longestWait{100};

bool isOutdated(const fs::path &note)
{
    std::error_code gone;
    const fs::file_time_type written = fs::last_write_time(note, gone);
    return !gone && fs::file_time_type::clock::now() - written > longestWait;
}

} // namespace

WorkNote::WorkNote(const fs::path &file)
    : m_file(file)
{
    std::error_code ignored;
    fs::create_directories(file.parent_path(), ignored);
    m_lock = FileDescriptor(open(file.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    if (isOpen())
        flock(m_lock, LOCK_EX);
}

WorkNote WorkNote::inFolder(const fs::path &folder)
{
    return WorkNote(folder / std::to_string(std::random_device()()));
}

WorkNote::~WorkNote()
{
    if (isOpen())
        unlink(m_file.c_str());
}

WorkNote &WorkNote::operator=(WorkNote &&other) noexcept
{
    std::swap(m_file, other.m_file);
    std::swap(m_lock, other.m_lock);
    return *this;
}

void WorkNote::write(const QByteArray &text) const
{
    (void)!pwrite(m_lock, text.data(), text.size(), 0);
}

void WorkNote::append(const QByteArray &text) const
{
    (void)!pwrite(m_lock, text.data(), text.size(), lseek(m_lock, 0, SEEK_END));
}

bool WorkNote::writeSafely(const QByteArray &text) const
{
    return pwrite(m_lock, text.data(), text.size(), 0) == text.size() && !fdatasync(m_lock);
}

void WorkNote::leave()
{
    m_lock = FileDescriptor();
}

void WorkNote::takeUpAll(const fs::path &folder, const TakeUp &takeUp)
{
    std::error_code noNotes;
    for (const fs::directory_entry &entry : fs::directory_iterator(folder, noNotes)) {
        WorkNote note;
        note.m_file = entry.path();
        FileDescriptor lock(open(entry.path().c_str(), O_RDWR | O_CLOEXEC));
        if (!lock.isOpen() || flock(lock, LOCK_EX | LOCK_NB))
            continue;
        bool isOver = false;
        try {
            // An empty one may be in the making.
            const QByteArray text = fileContents(entry).value_or(QByteArray());
            note.m_lock = std::move(lock);
            isOver = (!text.isEmpty() && takeUp(note, text)) || isOutdated(entry);
        } catch (const fs::filesystem_error &error) {
            qWarning("%s", error.what());
        }
        if (!isOver)
            note.leave();
    }
}
