#include "ExtendedAttributes.h"
#include "AppleDouble.h"
#include "FileDescriptor.h"
#include "KXColorTag.h"
#include "support.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

bool seesLocks = true;

const QByteArray tooMuch(70'000, 'x'); // more than any file system takes

void writeTags(const fs::path &file, const QList<KXColorTag> &tags)
{
    ExtendedAttributes(file).setValue(AttributeNames::colorTags, KXColorTag::toStored(tags));
}

QList<KXColorTag> readTags(const fs::path &file)
{
    return KXColorTag::fromStored(ExtendedAttributes(file).value(AttributeNames::colorTags));
}

std::string attributeNames(const fs::path &file)
{
    return output("cd " + quoted(file.parent_path()) + " && getfattr " + quoted(file.filename()));
}

} // namespace

// In place of the system's. Computers don't see the locks of each other everywhere.
extern "C" int flock(int file, int operation) noexcept
{
    return seesLocks ? int(syscall(SYS_flock, file, operation)) : 0;
}

TEST(ExtendedAttributes, StandWhereOthersLookForThem)
{
    TempFolder folder;
    const auto file = folder / "a.jpg";
    writeFile(file, "");
    writeTags(file, {{"Red", 6}, {"two\nlines", 2}, {"plain"}});
    EXPECT_EQ(output("getfattr --absolute-names --only-values -n user.com.apple.metadata:_kMDItemUserTags "
                  + file.string()
                  + " | python3 -c 'import plistlib, sys; print(plistlib.loads(sys.stdin.buffer.read()))'"),
        "['Red\\n6', 'two lines\\n2', 'plain']\n");

    output("python3 -c 'import os, plistlib; os.setxattr(\"" + file.string()
        + "\", \"user.com.apple.metadata:_kMDItemUserTags\", plistlib.dumps([\"Red\\n6\", \"a\\n\", "
          "\"b\\n3\\nc\"]))'");
    EXPECT_EQ(readTags(file), (QList<KXColorTag>{{"Red", 6}, {"a", 0}, {"b", 3}}));

    ExtendedAttributes(file).setValue(AttributeNames::colorTags, {});
    EXPECT_EQ(attributeNames(file), "");
}

TEST(ExtendedAttributes, ChangeInOneStepWithTheVersionThatTheyAreNotedFor)
{
    using Values = std::map<QByteArray, QByteArray>;
    TempFolder folder;
    const auto file = folder / "a.jpg";
    writeFile(file, "old");
    writeFile(folder / "version", "newer");
    const Values old{{"kept", "1"}, {"removed", "2"}, {"changed", "3"}};
    AppleDouble beside;
    beside.attributes = old;
    beside.noteForVersion(folder / "version", {{"removed", {}}, {"changed", "4"}});
    beside.save(file);
    EXPECT_EQ(ExtendedAttributes(file).all(), old);

    fs::rename(folder / "version", file);
    EXPECT_EQ(ExtendedAttributes(file).all(), (Values{{"kept", "1"}, {"changed", "4"}}));
}

TEST(ExtendedAttributes, ReportWhatCanNotBeReadInsteadOfCallingItNone)
{
    TempFolder folder;
    EXPECT_THROW(readTags(folder / "missing"), fs::filesystem_error);
    const auto file = folder / "a";
    for (const char *value :
        {"garbage", "<plist><string>Red</string></plist>", "<plist><array><true/></array></plist>"}) {
        writeFile(file, "");
        output(
            "setfattr -n user.com.apple.metadata:_kMDItemUserTags -v " + quoted(value) + " " + file.string());
        EXPECT_ANY_THROW(readTags(file)) << value;
    }
}

TEST(ExtendedAttributes, MoveBesideTheFileWhenItRefusesOne)
{
    TempFolder folder;
    const auto file = folder / "a.jpg";
    writeFile(file, "");
    fs::create_symlink("a.jpg", folder / "link");
    ExtendedAttributes attributes(folder / "link");
    attributes.setValue(AttributeNames::rating, 3.0);
    attributes.setValue(AttributeNames::iptc, tooMuch);
    EXPECT_EQ(attributeNames(file), "");
    EXPECT_EQ(attributes.value(AttributeNames::rating), 3.0);
    EXPECT_EQ(attributes.value(AttributeNames::iptc), tooMuch);

    writeTags(file, {{"Red", 6}});
    const std::string read = output("exiftool -a -G1 -s " + quoted(folder / "._a.jpg"));
    EXPECT_THAT(read, testing::HasSubstr("XAttrMDItemUserTags"));
    EXPECT_THAT(read, testing::ContainsRegex("StarRating +: 3"));

    attributes.setValues(
        {{AttributeNames::rating, {}}, {AttributeNames::iptc, {}}, {AttributeNames::colorTags, {}}});
    EXPECT_FALSE(fs::exists(folder / "._a.jpg"));
}

TEST(ExtendedAttributes, KeepWhatOtherSystemsPutBesideTheFile)
{
    // Finder info, then a resource fork and a comment.
    using namespace std::string_literals;
    const std::string foreign = "\0\5\x16\7\0\2\0\0Mac OS X        \0\3"s + "\0\0\0\x9\0\0\0\x3e\0\0\0\x20"s
        + "\0\0\0\2\0\0\0\x5e\0\0\0\4"s + "\0\0\0\4\0\0\0\x62\0\0\0\3"s + "JPEGGKON" + std::string(24, '\1')
        + "fork" + "hey";
    TempFolder folder;
    const auto file = folder / "a.jpg";
    writeFile(file, "");
    writeFile(folder / "._a.jpg", foreign);
    ExtendedAttributes attributes(file);
    EXPECT_FALSE(attributes.value(AttributeNames::iptc).isValid());
    attributes.setValue(AttributeNames::iptc, tooMuch);
    EXPECT_EQ(attributes.value(AttributeNames::iptc), tooMuch);
    const std::string now = readFile(folder / "._a.jpg");
    EXPECT_THAT(now, testing::HasSubstr("JPEGGKON" + std::string(24, '\1')));
    EXPECT_THAT(now, testing::HasSubstr("forkhey"));

    // Cut short anywhere it is passed over, never half read or written over.
    for (size_t size = 1; size < 300; ++size) {
        writeFile(folder / "._a.jpg", now.substr(0, size));
        EXPECT_THAT(attributes.all(), testing::IsEmpty()) << size;
    }
    EXPECT_THROW(attributes.setValue(AttributeNames::iptc, tooMuch), fs::filesystem_error);
}

TEST(ExtendedAttributes, AloneCountWhereWhatIsBesideIsATrap)
{
    using namespace std::string_literals;
    // Each entry claims the first 512 KiB, under a number of its own.
    std::string overlapping = "\0\5\x16\7\0\2\0\0"s + std::string(16, '\0') + "\xff\xff";
    for (int entry = 0; entry < 0xFFFF; ++entry)
        overlapping += "\0\1"s + char(entry >> 8) + char(entry) + "\0\0\0\0\0\x08\0\0"s;
    const TempFolder folder;
    const fs::path beside = folder / "._a.jpg";
    const std::function<void()> traps[] = {[&] { mkfifo(beside.c_str(), 0600); },
        [&] { fs::create_symlink("/dev/zero", beside); }, [&] { fs::create_symlink("empty", beside); },
        [&] { writeFile(beside, "junk"); }, [&] { writeFile(beside, overlapping); }};
    writeFile(folder / "empty", "");
    writeFile(folder / "a.jpg", "");
    ExtendedAttributes attributes(folder / "a.jpg");
    double rating = 0;
    for (const auto &set : traps) {
        set();
        attributes.setValue(AttributeNames::rating, ++rating);
        EXPECT_THROW(attributes.setValue(AttributeNames::iptc, tooMuch), fs::filesystem_error) << rating;
        EXPECT_EQ(attributes.value(AttributeNames::rating), rating);
        fs::remove(beside);
    }
    EXPECT_EQ(readFile(folder / "empty"), "");
}

TEST(ExtendedAttributes, LoseNothingWhenSeveralThreadsWrite)
{
    TempFolder folder;
    const auto file = folder / "a.jpg";
    writeFile(file, "");
    ExtendedAttributes(file).setValue(AttributeNames::iptc, tooMuch);
    {
        std::vector<std::jthread> threads;
        for (const char *name : AttributeNames::all)
            threads.emplace_back([=] { ExtendedAttributes(file).setValue(name, name); });
    }
    for (const char *name : AttributeNames::all)
        EXPECT_EQ(ExtendedAttributes(file).value(name), name);
}

TEST(ExtendedAttributes, LoseNothingWhenTwoComputersWriteBesideTheFile)
{
    const TempFolder folder;
    const auto file = folder / "a.jpg";
    writeFile(file, "");
    ExtendedAttributes(file).setValue(AttributeNames::iptc, tooMuch);
    seesLocks = false;
    const auto numberOfLost = [&](const char *name) {
        int lost = 0;
        for (int i = 0; i < 40; ++i) {
            lost += i > 0 && ExtendedAttributes(file).value(name) != i - 1;
            ExtendedAttributes(file).setValue(name, i);
        }
        return lost;
    };
    const pid_t other = fork();
    if (other == 0)
        _exit(numberOfLost(AttributeNames::flag));
    // While one takes back what came too late, the other may see it for a moment.
    constexpr int mostSeen = 2;
    EXPECT_LE(numberOfLost(AttributeNames::rating), mostSeen);
    int status = 0;
    waitpid(other, &status, 0);
    EXPECT_LE(WEXITSTATUS(status), mostSeen);
    seesLocks = true;
    for (const char *name : {AttributeNames::flag, AttributeNames::rating})
        EXPECT_EQ(ExtendedAttributes(file).value(name), 39);
}

TEST(ExtendedAttributes, StayOnAMemoryCard)
{
    MemoryCard card;
    if (!card.isMounted())
        GTEST_SKIP() << "This machine can't mount a card.";
    const auto file = card / "a.jpg";
    writeFile(file, "");
    writeTags(file, {{"Red", 6}});
    EXPECT_EQ(readTags(file), (QList<KXColorTag>{{"Red", 6}}));
    EXPECT_TRUE(fs::exists(card / "._a.jpg"));
}

TEST(ExtendedAttributes, ReachAFileThatAnotherProgramKeepsLocked)
{
    const TempFolder folder;
    writeFile(folder / "a.mkv", "being recorded");
    const FileDescriptor other(open((folder / "a.mkv").c_str(), O_RDONLY));
    ASSERT_EQ(flock(other, LOCK_EX), 0);
    ExtendedAttributes(folder / "a.mkv").setValue(AttributeNames::rating, 4.0);
    EXPECT_EQ(ExtendedAttributes(folder / "a.mkv").value(AttributeNames::rating), 4.0);
}

TEST(ExtendedAttributes, KeepNobodyWaitingForWhatAnotherUserHoldsBack)
{
    const TempFolder folder;
    writeFile(folder / "a.jpg", "");
    writeFile(folder / "._a.jpg", "");
    const HeldFile held(folder / "._a.jpg");
    EXPECT_THROW(ExtendedAttributes(folder / "a.jpg").all(), fs::filesystem_error);
}
