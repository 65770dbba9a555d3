#include "RenameJournal.h"

#include "programFolders.h"
#include "support.h"

#include <cstddef>
#include <fcntl.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <sys/wait.h>

namespace fs = std::filesystem;

namespace {

// The system ends the process at its first rename, which leaves the journal as a kill would.
void dieBeforeRenaming(const RenameJournal::Steps &steps)
{
    if (fork() != 0) {
        wait(nullptr);
        return;
    }
    sock_filter rules[] = {BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_renameat2, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_KILL_PROCESS), BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW)};
    const sock_fprog filter{std::size(rules), rules};
    prctl(PR_SET_DUMPABLE, 0);
    prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0);
    prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter);
    RenameJournal().run(steps);
    _exit(0);
}

} // namespace

TEST(RenameJournal, FinishesWhatAKilledProgramBeganAndOverwritesNothing)
{
    const std::pair<std::string, std::string> cases[] = {
        {"true", "a.jpg:picture a.xmp:sidecar "}, // not begun
        {"mv a.xmp b.xmp", "b.jpg:picture b.xmp:sidecar "},
        {"mv a.xmp b.xmp; echo stranger > b.jpg", "a.jpg:picture a.xmp:sidecar b.jpg:stranger "},
        {"mv a.xmp b.xmp; echo stranger | tee b.jpg > a.xmp",
            "a 1.xmp:sidecar a.jpg:picture a.xmp:stranger b.jpg:stranger "},
        {"mv a.xmp b.xmp; rm a.jpg; echo stranger > a.jpg", "a.jpg:stranger b.xmp:sidecar "},
    };
    for (const auto &[meanwhile, expected] : cases) {
        const TempFolder folder;
        writeFile(folder / "a.jpg", "picture");
        writeFile(folder / "a.xmp", "sidecar");
        dieBeforeRenaming({{folder / "a.xmp", folder / "b.xmp"}, {folder / "a.jpg", folder / "b.jpg"}});
        const std::string there = "cd " + quoted(folder.path()) + "; ";
        output(there + meanwhile);
        RenameJournal::finishLeftovers();
        EXPECT_EQ(output(there + "grep '' * | tr '\\n' ' '"), expected) << meanwhile;
        EXPECT_TRUE(fs::is_empty(programFolders::data() / "journals"));
    }
}

TEST(RenameJournal, TakesAllStepsOrNone)
{
    const TempFolder folder;
    for (const char *name : {"a.jpg", "a.xmp", "b.jpg"})
        writeFile(folder / name, name);
    const RenameJournal::Steps steps{
        {folder / "a.xmp", folder / "b.xmp"}, {folder / "a.jpg", folder / "b.jpg"}};
    EXPECT_THROW(RenameJournal().run(steps), fs::filesystem_error);
    EXPECT_EQ(output("ls " + quoted(folder.path())), "a.jpg\na.xmp\nb.jpg\n");
}
