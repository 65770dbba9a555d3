#include "LockFile.h"
#include "support.h"

#include <csignal>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

// Processes that all ask for one lock at the same moment and then live on.
class Crowd {
public:
    Crowd(int size, const std::filesystem::path &file)
    {
        int start[2];
        int answers[2];
        EXPECT_EQ(pipe(start) | pipe(answers), 0);
        for (int i = 0; i < size; ++i) {
            m_processes.push_back(fork());
            if (m_processes.back() == 0)
                ask(file, start, answers);
        }
        close(start[0]);
        close(start[1]);
        for (int i = 0; i < size; ++i) {
            pid_t winner = 0;
            EXPECT_EQ(read(answers[0], &winner, sizeof winner), ssize_t(sizeof winner));
            if (winner)
                winners.push_back(winner);
        }
        close(answers[0]);
        close(answers[1]);
    }
    ~Crowd()
    {
        for (pid_t process : m_processes) {
            kill(process, SIGKILL);
            waitpid(process, nullptr, 0);
        }
    }

    std::vector<pid_t> winners;

private:
    [[noreturn]] static void ask(const std::filesystem::path &file, int *start, int *answers)
    {
        char nothing;
        close(start[1]);
        (void)!read(start[0], &nothing, 1);
        LockFile lock(file);
        const pid_t answer = lock.lock() ? getpid() : 0;
        (void)!write(answers[1], &answer, sizeof answer);
        for (;;)
            pause();
    }

    std::vector<pid_t> m_processes;
};

} // namespace

TEST(LockFile, GoesToOneOfManyAndOnWhenThatOneIsKilled)
{
    TempFolder folder;
    const auto file = folder / "new/swapfile";
    LockFile lock(file);
    for (int round = 0; round < 3; ++round) {
        Crowd crowd(16, file);
        ASSERT_EQ(crowd.winners.size(), 1);
        EXPECT_FALSE(lock.lock());
        kill(crowd.winners[0], SIGKILL);
        EXPECT_TRUE(waitFor([&] { return lock.lock(); }));
        lock.unlock();
    }
    EXPECT_FALSE(std::filesystem::exists(folder / "new/swapfile.lock"));
}

// The system keeps a process whose thread waits for a silent share.
TEST(LockFile, GoesOnWhenItsProcessHasEndedButForAThread)
{
    TempFolder folder;
    const auto file = folder / "swapfile";
    LockFile lock(file);
    const pid_t process = fork();
    if (process == 0) {
        auto &held = *new LockFile(file);
        held.lock();
        std::thread([] { pause(); }).detach();
        syscall(SYS_exit, 0); // this thread alone
    }
    EXPECT_TRUE(waitFor([&] { return !readFile(folder / "swapfile.lock").empty(); }));
    EXPECT_TRUE(waitFor([&] { return lock.lock(); }));
    EXPECT_EQ(kill(process, 0), 0);
    kill(process, SIGKILL);
    waitpid(process, nullptr, 0);
    EXPECT_FALSE(LockFile(file).lock());
}

TEST(LockFile, RespectsOthersUntilTakenOver)
{
    TempFolder folder;
    const auto file = folder / "swapfile";
    for (const char *holder : {"garbage",
             "<plist><dict><key>hostName</key><string>elsewhere</string>"
             "<key>processNumber</key><integer>1</integer></dict></plist>"}) {
        writeFile(folder / "swapfile.lock", holder);
        LockFile ours(file);
        EXPECT_FALSE(ours.lock());
        EXPECT_EQ(readFile(folder / "swapfile.lock"), holder);
        ours.takeOver();
        EXPECT_EQ(output("python3 -c 'import plistlib, sys; print(plistlib.load(open(sys.argv[1], "
                         "\"rb\"))[\"processNumber\"])' "
                      + file.string() + ".lock"),
            std::to_string(getpid()) + "\n");

        LockFile theirs(file);
        EXPECT_FALSE(theirs.lock());
        theirs.takeOver();
        ours.unlock(); // not its own any more
        EXPECT_TRUE(std::filesystem::exists(folder / "swapfile.lock"));
        EXPECT_FALSE(ours.lock());
    }
}
