/*
 * Checks which symbolic links trustedLinks follows, judged by who owns the link, who owns what it
 * leads to and on which disk it lies. The fixture builds a private and a shared folder, and link()
 * adds links that belong to a chosen user. open() answers a refusal with a closed descriptor,
 * resolved() with an exception. The home folder and the list of other people's disks are state of
 * the whole process, so the tests that change them put them back.
 */
#include "trustedLinks.h"

#include "support.h"

#include <fcntl.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

#include <QScopeGuard>

#include <gtest/gtest.h>

namespace fs = std::filesystem;

namespace {

constexpr uid_t stranger = 12345;

class TrustedLinks : public testing::Test {
protected:
    TrustedLinks()
    {
        for (const char *name : {"private", "shared"})
            fs::create_directory(folder / name);
        writeFile(folder / "private/a.jpg", "private");
        writeFile(folder / "shared/theirs.jpg", "theirs");
    }

    // lchown() changes the link itself, where chown() would change its target. A group of -1 stays
    // as it is.
    void link(const char *name, const fs::path &target, uid_t owner) const
    {
        fs::create_symlink(target, folder / name);
        ASSERT_EQ(lchown((folder / name).c_str(), owner, gid_t(-1)), 0);
    }

    const TempFolder folder;
};

} // namespace

TEST_F(TrustedLinks, LeadToNothingThatIsNotTheirOwners)
{
    // Also finds out whether this process may give files away, which the links below need.
    if (chown((folder / "shared/theirs.jpg").c_str(), stranger, gid_t(-1)) != 0)
        GTEST_SKIP() << "Only the administrator gives files to others.";
    // The rows build on each other, as their links stay in the folder: c.jpg leads through own.jpg
    // of the first row, and d.jpg through the stranger's a.jpg. In another order those could lead
    // to nothing and be refused for the wrong reason. For example, the stranger's other.jpg leads
    // to the stranger's own file and is followed, while the stranger's a.jpg leads to a file of
    // the user and is not.
    const struct {
        const char *name;
        fs::path target;
        uid_t owner;
        const char *path; // that is opened
        bool isFollowed;
    } links[] = {
        {"own.jpg", "private/a.jpg", geteuid(), "own.jpg", true},
        {"own", "private", geteuid(), "own/a.jpg", true},
        {"shared/other.jpg", "theirs.jpg", stranger, "shared/other.jpg", true},
        {"shared/a.jpg", "../private/a.jpg", stranger, "shared/a.jpg", false},
        {"shared/b.jpg", folder / "private/a.jpg", stranger, "shared/b.jpg", false},
        {"shared/holiday", "../private", stranger, "shared/holiday/a.jpg", false},
        {"shared/holiday2", "../private", stranger, "shared/holiday2", false},
        // By way of a link that the user trusts.
        {"shared/c.jpg", "../own.jpg", stranger, "shared/c.jpg", false},
        {"shared/d.jpg", "a.jpg", geteuid(), "shared/d.jpg", false},
        {"shared/e.jpg", "/proc/self/cwd", stranger, "shared/e.jpg", false},
    };
    for (const auto &[name, target, owner, path, isFollowed] : links) {
        link(name, target, owner);
        SCOPED_TRACE(path);
        const FileDescriptor opened = trustedLinks::open(folder / path, O_RDONLY);
        EXPECT_EQ(opened.isOpen(), isFollowed);
        if (isFollowed)
            EXPECT_EQ(trustedLinks::resolved(folder / path), fs::canonical(folder / path));
        else
            EXPECT_THROW(trustedLinks::resolved(folder / path), fs::filesystem_error);
    }
}

TEST_F(TrustedLinks, LeadHomeWhoeverSeemsToOwnThem)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "Only the administrator gives files to others.";
    link("home", "private", stranger);
    // The stranger's link is refused as long as HOME is another folder; naming it in HOME is all
    // that changes before the second attempt.
    EXPECT_FALSE(trustedLinks::open(folder / "home/a.jpg", O_RDONLY).isOpen());
    const std::string before = getenv("HOME");
    const auto restore = qScopeGuard([&] { setenv("HOME", before.c_str(), 1); });
    setenv("HOME", (folder / "home").c_str(), 1);
    EXPECT_TRUE(trustedLinks::open(folder / "home/a.jpg", O_RDONLY).isOpen());
}

TEST_F(TrustedLinks, LeadOffNoDiskThatOthersHaveFilled)
{
    const TempFolder stick("/dev/shm");
    writeFile(stick / "b.jpg", "b");
    fs::create_symlink(folder / "private/a.jpg", stick / "a.jpg");
    fs::create_symlink("b.jpg", stick / "c.jpg");
    fs::create_symlink(stick / "b.jpg", folder / "d.jpg");
    const auto isFollowed = [](const fs::path &path) { return trustedLinks::open(path, O_RDONLY).isOpen(); };
    EXPECT_TRUE(isFollowed(stick / "a.jpg"));
    // From here on, a link on the stick may not lead off it. Links within the stick and links from
    // elsewhere onto it still work.
    trustedLinks::setDisksOfOthers({stick.path()});
    const auto forget = qScopeGuard([] { trustedLinks::setDisksOfOthers({}); });
    EXPECT_FALSE(isFollowed(stick / "a.jpg"));
    EXPECT_TRUE(isFollowed(stick / "c.jpg"));
    EXPECT_TRUE(isFollowed(folder / "d.jpg"));
}

// As shares of other computers are. The system has one such folder of its own.
TEST_F(TrustedLinks, LeadToDisksThatAreMountedOnceTheyAreWanted)
{
    // debugfs mounts its folder "tracing" when something first goes into it.
    const fs::path disk = folder / "private";
    fs::create_symlink("private/tracing", folder / "own");
    fs::create_symlink("private/tracing/events", folder / "events");
    // A thread of its own, because unshare() gives a new view of the mounts to the calling thread
    // alone. MS_PRIVATE keeps the mounts below from spreading back to the system.
    std::thread([&] {
        if (unshare(CLONE_NEWNS) || mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr)
            || mount("none", disk.c_str(), "debugfs", 0, nullptr))
            return; // that takes an administrator
        // Here the folder to be mounted lies in the middle of the path, in the second attempt at
        // its end.
        EXPECT_TRUE(trustedLinks::open(folder / "events", O_RDONLY | O_DIRECTORY).isOpen());
        // Unmounted again, so that the next open() can't profit from the first.
        umount2((disk / "tracing").c_str(), MNT_DETACH);
        const FileDescriptor opened = trustedLinks::open(folder / "own", O_RDONLY | O_DIRECTORY);
        // The bare mount point is empty; "events" is there if the descriptor belongs to the
        // mounted folder.
        EXPECT_EQ(faccessat(opened, "events", F_OK, 0), 0);
    }).join();
}
