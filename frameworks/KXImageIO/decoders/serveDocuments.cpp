#include "serveDocuments.h"

#include "bounds.h"

#include <array>
#include <cstdlib>
#include <new>

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <unistd.h>

using namespace KXImageIO;

namespace {

int socketOfCopy = -1;

// The system also tells of requests, and sometimes so late that they are being answered.
void endUnlessAwaited(int = 0)
{
    pollfd state{socketOfCopy, 0, 0};
    if (poll(&state, 1, 0) > 0)
        _exit(EXIT_FAILURE);
}

// While a page is drawn, the process ends as soon as nobody waits for it.
struct EndsWithSocket {
    EndsWithSocket()
    {
        fcntl(socketOfCopy, F_SETFL, O_RDWR | O_ASYNC);
        endUnlessAwaited(); // by who closed it before
    }
    ~EndsWithSocket() { fcntl(socketOfCopy, F_SETFL, O_RDWR); }
};

void draw(Document &document, const DocumentRequest &request, int memory)
{
    const size_t size = size_t(request.size.area()) * size_t(request.size.pixelBytes);
    void *pixels = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_POPULATE, memory, 0);
    if (pixels == MAP_FAILED)
        throw std::bad_alloc();
    close(memory);
    document.threads = request.threads;
    document.draw(request.page, request.size, static_cast<uint8_t *>(pixels));
    munmap(pixels, size);
}

// The most that this process has needed until now, in kilobytes.
long peak()
{
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    return used.ru_maxrss;
}

// Who hears no such word knows that somebody else has ended the process, or the system for want of memory.
[[noreturn]] void fail(int signal)
{
    const DocumentAnswer answer{
        .end = signal == SIGXCPU ? DocumentAnswer::OutOfTime : DocumentAnswer::Failed};
    send(socketOfCopy, &answer, sizeof answer, MSG_NOSIGNAL | MSG_DONTWAIT);
    _exit(EXIT_FAILURE);
}

void serve(std::unique_ptr<Document> (*open)(int file))
{
    constexpr long lightPeak = 32 * 1024;
    const long peakBefore = peak();
    DocumentRequest request;
    std::array<int, 1> received;
    int file = -1;
    std::unique_ptr<Document> document;
    while (receiveMessage(socketOfCopy, &request, sizeof request, received)) {
        if (request.page == DocumentRequest::Close) {
            document.reset();
            close(file);
            continue; // the next request may be there already
        }
        std::vector<PageSize> pages;
        DocumentAnswer answer;
        {
            const EndsWithSocket ends;
            limitMemory(request.bytes);
            limitTime(request.seconds);
            if (request.page == DocumentRequest::Open) {
                file = received[0];
                document = open(file);
                pages = document->pages();
                answer.notes = document->notes();
            } else {
                draw(*document, request, received[0]);
            }
        }
        answer.pages = uint32_t(pages.size());
        answer.isLight = peak() - peakBefore < lightPeak;
        if (sendMessage(socketOfCopy, &answer, sizeof answer))
            sendMessage(socketOfCopy, pages.data(), pages.size() * sizeof(PageSize));
    }
}

} // namespace

void serveDocuments(std::unique_ptr<Document> (*open)(int file))
{
    sigset_t none; // the thread that started this process may have held some back
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    giveUpRights();
    signal(SIGIO, endUnlessAwaited);
    signal(SIGCHLD, SIG_IGN);
    char byte = 0;
    std::array<int, 1> sockets;
    while (receiveMessage(STDIN_FILENO, &byte, 1, sockets)) {
        if (fork() == 0) {
            close(STDIN_FILENO);
            close(STDOUT_FILENO);
            socketOfCopy = sockets[0];
            fcntl(socketOfCopy, F_SETOWN, getpid());
            for (const int end : {SIGXCPU, SIGABRT, SIGBUS, SIGFPE, SIGILL, SIGSEGV, SIGTRAP})
                signal(end, fail);
            try {
                serve(open);
            } catch (const std::exception &) {
                fail(0);
            }
            _exit(EXIT_SUCCESS);
        }
        close(sockets[0]);
    }
}
