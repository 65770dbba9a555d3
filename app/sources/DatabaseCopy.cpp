#include "DatabaseCopy.h"

#include "fileContents.h"
#include "fileError.h"
#include "programFolders.h"
#include "text.h"

#include <fstream>

#include <fcntl.h>
#include <sys/sendfile.h>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

// Several times what a million pictures take.
constexpr size_t largestAnswer = 1 << 30;

// A journal may end in the name of another one, which SQLite deletes after use, whatever file that is. It
// only looks at the very end.
void hideOtherJournal(const fs::path &journal)
{
    std::ofstream(journal, std::ios::binary | std::ios::app) << std::string(16, '\0');
}

// Holes stay holes: a catalog that is nearly all one takes no room.
void copyData(const fs::path &from, const fs::path &to)
{
    const FileDescriptor source = openRegularFile(from);
    const FileDescriptor target(open(to.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    struct stat status;
    if (!source.isOpen() || !target.isOpen() || fstat(source, &status) || ftruncate(target, status.st_size))
        throwFileError("copy", from);
    for (off_t at = 0; (at = lseek(source, at, SEEK_DATA)) >= 0;) {
        const off_t end = lseek(source, at, SEEK_HOLE);
        if (end < 0 || lseek(target, at, SEEK_SET) < 0)
            throwFileError("copy", from);
        while (at < end) {
            if (sendfile(target, source, &at, size_t(end - at)) <= 0)
                throwFileError("copy", from);
        }
    }
    if (errno != ENXIO) // which tells that no data follow
        throwFileError("copy", from);
}

fs::path copyOfDatabase(const fs::path &file, const fs::path &folder)
{
    fs::create_directories(folder);
    fs::permissions(folder, fs::perms::owner_all);
    const fs::path copy = folder / "catalog";
    for (const std::string ending : {"", "-wal", "-journal"}) {
        if (!ending.empty() && !fs::exists(file.native() + ending))
            continue;
        if (fs::file_size(file.native() + ending) > fs::space(folder).available / 2)
            throw fs::filesystem_error("copy", file, std::make_error_code(std::errc::no_space_on_device));
        copyData(file.native() + ending, copy.native() + ending);
    }
    if (const fs::path journal = copy.native() + "-journal"; fs::exists(journal))
        hideOtherJournal(journal);
    return copy;
}

} // namespace

DatabaseCopy::DatabaseCopy(const fs::path &file)
    : m_folder(programFolders::cache() / "library")
    , m_database(copyOfDatabase(file, m_folder.path()))
{
    m_database.distrust();
}

DatabaseCopy::Rows DatabaseCopy::query(const std::string &sql)
{
    if (!m_database.isPlain(sql))
        throw std::runtime_error(text("Its list of pictures is missing or damaged.").toStdString());
    return {m_database.query(sql.c_str()), m_size};
}

std::string DatabaseCopy::Rows::text(int column)
{
    constexpr size_t sizeOfNode = 64;
    std::string text = SQLiteDatabase::Rows::text(column);
    m_size += text.size() + sizeOfNode;
    if (m_size > largestAnswer)
        throw std::runtime_error(::text("This library is too large.").toStdString());
    return text;
}

bool DatabaseCopy::hasTable(const std::string &name)
{
    return m_database.query("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?", name).next();
}
