#include "DocumentProcess.h"

#include "IOStream.h"
#include "bounds.h"
#include "killedDecoders.h"
#include "startDecoder.h"
#include "support.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

using namespace KXImageIO;

namespace {

class DocumentProcessTest : public TestWithFolder {
protected:
    // A drawing of one colour, and its first pixel as cairo has it.
    uint32_t draw(const std::string &color) const
    {
        const auto path = folder / (color + ".svg");
        writeFile(path,
            "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'><path d='M0 0H9V9H0' fill='#"
                + color + "'/></svg>");
        const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
        DocumentProcess document("vosk-svg", file, {});
        close(file);
        const auto pixels = document.draw(0, {9, 9}, {});
        return *reinterpret_cast<const uint32_t *>(pixels->room().data());
    }

    // A lease for writing is given to nobody else but the only one.
    bool isOpenElsewhere(const std::string &name) const
    {
        const int file = open((folder / name).c_str(), O_RDWR | O_CLOEXEC);
        bool isOpen = true;
        for (int i = 0; i < 500 && isOpen; ++i) {
            isOpen = fcntl(file, F_SETLEASE, F_WRLCK) != 0;
            std::this_thread::sleep_for(std::chrono::milliseconds(isOpen ? 10 : 0));
        }
        close(file);
        return isOpen;
    }
};

TEST_F(DocumentProcessTest, ServesOneDocumentAfterTheOtherAndKeepsNoneOpen)
{
    EXPECT_EQ(draw("ff0000"), 0xFFFF0000);
    EXPECT_EQ(draw("0000ff"), 0xFF0000FF);
    EXPECT_FALSE(isOpenElsewhere("ff0000.svg"));
    EXPECT_FALSE(isOpenElsewhere("0000ff.svg")); // or its disk couldn't be ejected
}

// The system tells a decoder of its next request while it still works on the last one.
TEST_F(DocumentProcessTest, ADecoderEndsOnlyWhenNobodyWaitsForIt)
{
    std::string drawing = "<svg xmlns='http://www.w3.org/2000/svg'>";
    for (int i = 0; i < 50'000; ++i)
        drawing += "<path d='M0 0H9'/>";
    writeFile(folder / "a.svg", drawing + "</svg>");
    const int file = open((folder / "a.svg").c_str(), O_RDONLY | O_CLOEXEC);
    const auto [process, decoder] = startDecoder("vosk-svg");
    const auto [ours, its] = socketPair();
    sendMessage(decoder, "", 1, std::array{its});
    DocumentRequest request{.bytes = 1 << 30, .seconds = 60, .page = DocumentRequest::Open};
    sendMessage(ours, &request, sizeof request, std::array{file});
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    request.page = DocumentRequest::Close;
    sendMessage(ours, &request, sizeof request);
    close(its);
    DocumentAnswer answer;
    EXPECT_TRUE(receiveMessage(ours, &answer, sizeof answer));
    EXPECT_EQ(answer.end, DocumentAnswer::None);
    for (const int used : {file, decoder, ours})
        close(used);
}

// A file may have taken its decoder over.
TEST_F(DocumentProcessTest, BelievesNoNonsense)
{
    const std::string decoder = folder / "decoder";
    writeFile(decoder, R"(#!/usr/bin/python3
import pathlib, socket
asked, copies = socket.socket(fileno=0), []
while files := socket.recv_fds(asked, 1, 1)[1]:
    copies.append(socket.socket(fileno=files[0]))
    copies[-1].recv(99)
    copies[-1].send(pathlib.Path(__file__).with_name("answer").read_bytes())
)");
    std::filesystem::permissions(decoder, std::filesystem::perms::owner_all);
    const auto isBelieved = [&](int orientation, std::vector<PageSize> pages) {
        const DocumentAnswer answer{
            .notes = {.orientation = orientation}, .pages = uint32_t(pages.size()), .isLight = 0};
        std::string bytes(reinterpret_cast<const char *>(&answer), sizeof answer);
        bytes.append(reinterpret_cast<const char *>(pages.data()), pages.size() * sizeof(PageSize));
        writeFile(folder / "answer", bytes);
        const int file = open(decoder.c_str(), O_RDONLY | O_CLOEXEC);
        try {
            const DocumentProcess document(decoder, file, {});
            close(file);
            return document.pages().size() == pages.size();
        } catch (const EndOfData &) {
            close(file);
            return false;
        }
    };
    EXPECT_TRUE(isBelieved(8, {{9, 9}, {9, 0}}));
    EXPECT_FALSE(isBelieved(9, {{9, 9}}));
    EXPECT_FALSE(isBelieved(1, {{9, -9}}));
    EXPECT_FALSE(isBelieved(1, {}));
}

TEST_F(DocumentProcessTest, LeavesNoSocketsOfADecoderThatIsMissing)
{
    const auto countOpen = [] {
        return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
    };
    const int file = open("/dev/null", O_RDONLY | O_CLOEXEC);
    const auto before = countOpen();
    EXPECT_THROW(DocumentProcess("missing", file, {}), std::runtime_error);
    EXPECT_EQ(countOpen(), before);
    close(file);
}

// In a copy of this process, since rights that are given up don't return.
TEST_F(DocumentProcessTest, ADecoderReadsFilesButChangesNoneAndReachesNobody)
{
    const std::string path = folder / "photo";
    const std::string other = folder / "other";
    writeFile(path, "pixels");
    const pid_t copy = fork();
    if (copy == 0) {
        giveUpRights();
        const bool mayRead = open(path.c_str(), O_RDONLY) >= 0;
        const bool mayWrite = open(path.c_str(), O_WRONLY) >= 0
            || open(other.c_str(), O_RDWR | O_CREAT, 0600) >= 0 || truncate(path.c_str(), 0) == 0
            || open(path.c_str(), O_RDONLY | O_TRUNC) >= 0 || unlink(path.c_str()) == 0;
        const bool mayTalk = socket(AF_UNIX, SOCK_STREAM, 0) >= 0 || socket(AF_INET, SOCK_STREAM, 0) >= 0;
        _exit(mayRead && !mayWrite && !mayTalk ? EXIT_SUCCESS : EXIT_FAILURE);
    }
    int status = 0;
    waitpid(copy, &status, 0);
    EXPECT_EQ(status, 0);
}

// All decoders together keep to their memory.
TEST_F(DocumentProcessTest, GivesWhatFailsAllMemoryThatItMayUseAndBlamesNoFileForAKilledDecoder)
{
    const std::string decoder = folder / "decoder";
    writeFile(decoder,
        R"(#!/usr/bin/python3
import pathlib, socket, struct
asked, log = socket.socket(fileno=0), pathlib.Path(__file__).with_name("log")
while files := socket.recv_fds(asked, 1, 1)[1]:
    copy = socket.socket(fileno=files[0])
    megabytes = struct.unpack("<Q", copy.recv(99)[:8])[0] >> 20
    log.open("a").write(f"{megabytes} ")
    if pathlib.Path(__file__).with_name("isKilled").exists():
        copy.close()
        continue
    has_enough = megabytes >= 100
    copy.send(struct.pack("<i)"
            + std::to_string(sizeof(DocumentNotes) - 4)
            + R"(xIII", 1, int(has_enough), 0, int(not has_enough)))
    if has_enough:
        copy.send(struct.pack("<iii", 9, 9, 4))
)");
    std::filesystem::permissions(decoder, std::filesystem::perms::owner_all);
    const int file = open("/dev/null", O_RDONLY | O_CLOEXEC);
    const DocumentBounds bounds{.leastBytes = 100 << 20, .usualShare = 4};
    const int killed = killedDecoders;
    EXPECT_EQ(DocumentProcess(decoder, file, {}, bounds).pages().size(), 1);
    EXPECT_EQ(readFile(folder / "log"), "25 100 ");
    EXPECT_EQ(killedDecoders, killed);

    writeFile(folder / "isKilled", "");
    EXPECT_THROW(DocumentProcess(decoder, file, {}, bounds), EndOfData);
    EXPECT_EQ(killedDecoders, killed + 1);
    close(file);
}

} // namespace
