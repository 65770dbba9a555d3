#include "DocumentProcess.h"

#include "DecoderMemory.h"
#include "IOStream.h"
#include "documentMessages.h"
#include "startDecoder.h"

#include <algorithm>
#include <array>
#include <map>
#include <mutex>
#include <system_error>
#include <utility>

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace KXImageIO {

namespace {

constexpr int OpeningRequest = -1;
constexpr uint32_t mostPages = 1 << 20;

std::array<int, 2> socketPair()
{
    std::array<int, 2> sockets;
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, sockets.data()) != 0)
        throw std::system_error(errno, std::generic_category(), "socketpair");
    return sockets;
}

// Loading the libraries of a decoder takes longer than drawing many a page. So one process does that, and
// copies itself for each document. It ends with this program.
class Original {
public:
    // The socket of a copy that has the file.
    int copyFor(const std::string &decoder, int file)
    {
        const auto [ours, its] = socketPair();
        const std::array files{its, file};
        std::lock_guard lock(m_mutex);
        if (m_socket < 0 || !sendMessage(m_socket, "", 1, files)) {
            start(decoder);
            sendMessage(m_socket, "", 1, files);
        }
        ::close(its);
        return ours;
    }

private:
    void start(const std::string &decoder)
    {
        if (m_socket >= 0) {
            ::close(m_socket);
            waitpid(m_process, nullptr, 0);
        }
        const auto [ours, its] = socketPair();
        m_socket = ours;
        m_process = startDecoder(decoder, {}, its, its);
        ::close(its);
    }

    std::mutex m_mutex;
    int m_socket = -1;
    pid_t m_process = -1;
};

Original &originalOf(const std::string &decoder)
{
    static std::mutex mutex;
    static std::map<std::string, Original> originals;
    std::lock_guard lock(mutex);
    return originals[decoder];
}

// With room for what sound plans, maps and scans take on a slow and busy machine. A page that fills a screen
// is worth a longer wait than one of many thumbnails.
DocumentRequest requestFor(uint64_t fileSize, int page, KXSize size)
{
    constexpr uint64_t leastBytes = 384 << 20;
    constexpr uint64_t mostBytes = uint64_t(4) << 30;
    constexpr uint64_t leastSeconds = 3;
    constexpr uint64_t mostSeconds = 120;
    const auto pixels = uint64_t(size.area());
    return {.bytes = std::min(leastBytes + 48 * fileSize + 24 * pixels, mostBytes),
        .seconds = std::min(leastSeconds + (fileSize >> 18) + (pixels >> 17), mostSeconds),
        .page = page,
        .size = {size.width, size.height}};
}

} // namespace

DocumentProcess::DocumentProcess(const std::string &decoder, int file, const std::stop_token &stop)
    : m_decoder(decoder)
    , m_file(fcntl(file, F_DUPFD_CLOEXEC, 0))
{
    struct stat status { };
    fstat(m_file, &status);
    m_fileSize = uint64_t(status.st_size);
    try {
        open(stop);
    } catch (...) {
        close();
        ::close(m_file);
        throw;
    }
}

DocumentProcess::~DocumentProcess()
{
    close();
    ::close(m_file);
}

void DocumentProcess::close()
{
    if (m_socket >= 0)
        ::close(std::exchange(m_socket, -1)); // which ends the process
    m_hasDrawn = false;
}

void DocumentProcess::open(const std::stop_token &stop)
{
    close();
    m_socket = originalOf(m_decoder).copyFor(m_decoder, m_file);
    uint32_t count = 0;
    if (!ask(OpeningRequest, {}, -1, stop, &count, sizeof count) || count > mostPages)
        throw EndOfData("The document can't be read");
    std::vector<PageSize> sizes(count);
    if (!receiveMessage(m_socket, sizes.data(), count * sizeof(PageSize)))
        throw EndOfData("The document can't be read");
    m_pages.clear();
    for (const PageSize &size : sizes)
        m_pages.push_back({size.width, size.height});
}

// False when the process has ended, since it was stopped or reached its bounds.
bool DocumentProcess::ask(
    int page, KXSize size, int pixels, const std::stop_token &stop, void *answer, size_t answerSize)
{
    const DocumentRequest request = requestFor(m_fileSize, page, size);
    const DecoderMemory memory(request.bytes / 8, stop); // as much as most take
    const std::stop_callback end(stop, [this] { shutdown(m_socket, SHUT_RDWR); });
    const std::array files{pixels};
    return sendMessage(
               m_socket, &request, sizeof request, pixels < 0 ? std::span<const int>() : std::span(files))
        && receiveMessage(m_socket, answer, answerSize);
}

std::shared_ptr<const SharedMemory> DocumentProcess::draw(
    int page, KXSize size, const std::stop_token &stop)
{
    const auto pixels =
        std::make_shared<SharedMemory>(std::span<const uint8_t>(), size_t(size.area()) * 4);
    for (;;) {
        if (m_socket < 0)
            open(stop);
        char answer = 0;
        if (ask(page, size, pixels->descriptor(), stop, &answer, sizeof answer)) {
            m_hasDrawn = true;
            return pixels;
        }
        // What it kept of other pages may have taken the memory, so a new one tries again.
        const bool wasNew = !m_hasDrawn;
        close();
        if (wasNew || stop.stop_requested())
            throw EndOfData("The page takes too much to draw");
    }
}

} // namespace KXImageIO
