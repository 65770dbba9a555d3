#include "MappedFile.h"

#include <cerrno>
#include <csignal>
#include <system_error>

#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include "openPromptly.h"

namespace KXImageIO {

static thread_local constinit std::span<uint8_t> mapped;
static struct sigaction formerAction;

// The system reports a page that it can't read to the thread that looks at it, which then looks again.
static void replaceLostPages(int, siginfo_t *info, void *)
{
    const int error = errno;
    const auto offset = uintptr_t(info->si_addr) - uintptr_t(mapped.data());
    const size_t start = offset - offset % size_t(sysconf(_SC_PAGESIZE));
    if (offset >= mapped.size()
        || mmap(mapped.data() + start, mapped.size() - start, PROT_READ,
               MAP_PRIVATE | MAP_ANONYMOUS | MAP_FIXED, -1, 0)
            == MAP_FAILED)
        sigaction(SIGBUS, &formerAction, nullptr); // for whoever's page it is
    errno = error;
}

static bool watchForLostPages()
{
    struct sigaction action { };
    action.sa_sigaction = replaceLostPages;
    action.sa_flags = SA_SIGINFO;
    return sigaction(SIGBUS, &action, &formerAction) == 0;
}

static std::span<uint8_t> map(const std::filesystem::path &path)
{
    const int file = openPromptly(path);
    struct stat status { };
    void *bytes = MAP_FAILED;
    if (file >= 0 && fstat(file, &status) == 0)
        bytes = mmap(nullptr, size_t(status.st_size), PROT_READ, MAP_PRIVATE, file, 0);
    const int error = errno;
    if (file >= 0)
        close(file);
    if (bytes == MAP_FAILED)
        throw std::system_error(error, std::generic_category(), "map a file");
    return {static_cast<uint8_t *>(bytes), size_t(status.st_size)};
}

MappedFile::MappedFile(const std::filesystem::path &path)
    : m_bytes(map(path))
{
    [[maybe_unused]] static const bool watches = watchForLostPages();
    mapped = m_bytes;
}

MappedFile::~MappedFile()
{
    mapped = {};
    munmap(m_bytes.data(), m_bytes.size());
}

} // namespace KXImageIO
