/*
 * Checks copying, moving and replacing of pictures along with what belongs to them: attributes,
 * the "._" file that holds large ones, the sidecar and the date. makePicture() derives the rating
 * and the sidecar from the content, so expectPicture() can tell from the same string whether a
 * picture arrived complete. errorOf() turns a thrown error into a code to compare, and names()
 * shows what lies in a folder, leftovers included. The parametrised tests work between m_here and
 * m_there, the later ones on a memory card or in a single folder.
 */
#include "files.h"
#include "ExtendedAttributes.h"
#include "FileReplacement.h"
#include "support.h"

#include <sys/stat.h>

namespace fs = std::filesystem;
using files::Existing;

namespace {

// More than the 65,536 bytes that Linux allows for one attribute, so it has to go into a file
// beside the picture.
const QByteArray tooMuch(70'000, 'x');
// 9 MiB, enough for a copy to report progress before it is done.
const std::string large(9 << 20, 'a');

// A picture with everything that can belong to it: a value inside, one beside, a sidecar, a date.
void makePicture(const fs::path &file, const std::string &content, bool beside)
{
    writeFile(file, content);
    ExtendedAttributes(file).setValue(AttributeNames::rating, double(content.size()));
    if (beside)
        ExtendedAttributes(file).setValue(AttributeNames::iptc, tooMuch);
    writeFile(fs::path(file).replace_extension(".xmp"), "xmp of " + content.substr(0, 9));
    // Comes after the content, as writing that would set the date to now.
    fs::last_write_time(file, fs::file_time_type() - std::chrono::hours(5000));
}

void expectPicture(const fs::path &file, const std::string &content, bool beside)
{
    // Not EXPECT_EQ, which would print megabytes on a failure.
    EXPECT_TRUE(readFile(file) == content);
    EXPECT_EQ(ExtendedAttributes(file).value(AttributeNames::rating), double(content.size()));
    EXPECT_EQ(ExtendedAttributes(file).value(AttributeNames::iptc).isValid(), beside);
    EXPECT_EQ(readFile(fs::path(file).replace_extension(".xmp")), "xmp of " + content.substr(0, 9));
    EXPECT_EQ(fs::last_write_time(file), fs::file_time_type() - std::chrono::hours(5000));
}

// Sorted, since a directory is read in no particular order. Hidden names such as "._b.jpg" are
// included, the content of subfolders is not.
std::vector<std::string> names(const fs::path &folder)
{
    std::vector<std::string> result;
    for (const auto &entry : fs::directory_iterator(folder))
        result.push_back(entry.path().filename());
    std::sort(result.begin(), result.end());
    return result;
}

// Work that ends without an exception gives the empty code, which equals none of the errors
// expected here.
std::error_code errorOf(auto work)
{
    try {
        work();
    } catch (const fs::filesystem_error &error) {
        return error.code();
    }
    return {};
}

using Transfer = decltype(&files::copy);

// Once within a device, once between two.
class Files : public testing::TestWithParam<fs::path> {
protected:
    TempFolder m_here;
    TempFolder m_there{GetParam()};
};

} // namespace

TEST_P(Files, TakeAlongWhatBelongsToThem)
{
    for (bool beside : {false, true}) {
        makePicture(m_here / "a.jpg", large, beside);
        files::copy(m_here / "a.jpg", m_there / "copy.jpg");
        expectPicture(m_here / "a.jpg", large, beside);
        expectPicture(m_there / "copy.jpg", large, beside);

        // The picture to be replaced has a value beside it just when the new one has none. So the
        // first round has to remove a stale "._" file and the second has to bring one.
        makePicture(m_there / "moved.jpg", "old", !beside);
        files::move(m_here / "a.jpg", m_there / "moved.jpg", {Existing::Replace, {}, {}});
        expectPicture(m_there / "moved.jpg", large, beside);
        EXPECT_THAT(names(m_here.path()), testing::IsEmpty());
        // A picture and a sidecar for both names make 4; two "._" files make 6.
        EXPECT_EQ(names(m_there.path()).size(), beside ? 6 : 4);
        fs::remove_all(m_there.path());
        fs::create_directory(m_there.path());
    }
}

TEST_P(Files, MoveFoldersWhole)
{
    fs::create_directories(m_here / "a/b");
    makePicture(m_here / "a/b/1.jpg", "one", true);
    makePicture(m_here / "a/2.jpg", "two", false);
    // Leads to nothing, so a transfer that followed it instead of taking the link itself would
    // fail.
    fs::create_symlink("nowhere", m_here / "a/link");
    fs::create_directory(m_there / "a");
    // Must be gone afterwards: replacing a folder doesn't merge the two.
    writeFile(m_there / "a/old", "");

    // With a slash at the end, the last part of a path is empty; the folder must still arrive
    // under its name.
    files::copy(m_here / "a/", m_there / "copy/");
    files::move(m_here / "a", m_there / "a", {Existing::Replace, {}, {}});
    EXPECT_THAT(names(m_here.path()), testing::IsEmpty());
    EXPECT_THAT(names(m_there.path()), testing::ElementsAre("a", "copy"));
    for (const fs::path &folder : {m_there / "a", m_there / "copy"}) {
        EXPECT_THAT(names(folder), testing::ElementsAre("2.jpg", "2.xmp", "b", "link"));
        expectPicture(folder / "b/1.jpg", "one", true);
        expectPicture(folder / "2.jpg", "two", false);
        EXPECT_EQ(fs::read_symlink(folder / "link"), "nowhere");
    }
}

TEST_P(Files, LoseNothingWhenStoppedOrRefused)
{
    makePicture(m_here / "a.jpg", large, true);
    makePicture(m_there / "b.jpg", "b", true);
    // Empty options don't allow replacing. The refused copy and move must leave both pictures as
    // they are, because the checks below still need them.
    for (Transfer transfer : {files::copy, files::move}) {
        EXPECT_EQ(
            errorOf([&] { transfer(m_here / "a.jpg", m_there / "b.jpg", {}); }), std::errc::file_exists);
        EXPECT_EQ(errorOf([&] { transfer(m_here / "missing", m_there / "c.jpg", {}); }),
            std::errc::no_such_file_or_directory);
    }
    std::stop_source stop;
    double reached = 0;
    // Asks to stop at the first report, so the copy has to end between 0 and 1.
    const auto progress = [&](double part) {
        reached = part;
        stop.request_stop();
    };
    EXPECT_EQ(errorOf([&] {
        files::copy(m_here / "a.jpg", m_there / "b.jpg", {Existing::Replace, stop.get_token(), progress});
    }),
        std::errc::operation_canceled);
    EXPECT_GT(reached, 0);
    EXPECT_LT(reached, 1);
    expectPicture(m_here / "a.jpg", large, true);
    expectPicture(m_there / "b.jpg", "b", true);
    // The "._" file belongs to the old picture. An unfinished copy would show up here as one more
    // name.
    EXPECT_THAT(names(m_there.path()), testing::ElementsAre("._b.jpg", "b.jpg", "b.xmp"));
}

INSTANTIATE_TEST_SUITE_P(Devices, Files, testing::Values("/tmp", "/dev/shm"));

TEST(Files, KeepEditsOnAMemoryCard)
{
    MemoryCard card;
    if (!card.isMounted())
        GTEST_SKIP() << "This machine can't mount a card.";
    TempFolder folder;
    makePicture(folder / "a.jpg", "a", false);
    files::move(folder / "a.jpg", card / "a.jpg");
    writeFile(card / "taken.jpg", "taken");
    // The refused move must leave a.jpg in place, for the next line moves it.
    EXPECT_EQ(errorOf([&] { files::move(card / "a.jpg", card / "taken.jpg"); }), std::errc::file_exists);
    files::move(card / "a.jpg", card / "b.jpg");
    files::copy(card / "b.jpg", folder / "b.jpg");
    EXPECT_EQ(readFile(folder / "b.jpg"), "a");
    EXPECT_EQ(ExtendedAttributes(folder / "b.jpg").value(AttributeNames::rating), 1.0);
    EXPECT_EQ(readFile(folder / "b.xmp"), "xmp of a");
    // On the card even the small rating lies in a "._" file, and it has followed the picture from
    // a.jpg to b.jpg.
    EXPECT_THAT(names(card / ""), testing::UnorderedElementsAre("._b.jpg", "b.jpg", "b.xmp", "taken.jpg"));
}

TEST(Files, NeverGoIntoOrOverThemselves)
{
    TempFolder folder;
    fs::create_directories(folder / "a/a");
    writeFile(folder / "a/a/1", "one");
    for (Transfer transfer : {files::copy, files::move}) {
        // A folder into its own depths, a folder over its parent, and a file over a folder that
        // holds it. In the last two, clearing the target first would delete the source as well.
        for (const auto &[from, to] :
            {std::pair("a", "a/a/b"), std::pair("a/a", "a"), std::pair("a/a/1", "a")}) {
            EXPECT_EQ(errorOf([&] {
                transfer(folder / from, folder / to, {Existing::Replace, {}, {}});
            }),
                std::errc::invalid_argument);
        }
        // Onto itself is no error and changes nothing, even for a move.
        transfer(folder / "a/a/1", folder / "a/a/1", {Existing::Replace, {}, {}});
        EXPECT_EQ(readFile(folder / "a/a/1"), "one");
    }
}

TEST(Files, ShareASidecarUntilTheLastLeaves)
{
    TempFolder folder;
    fs::create_directory(folder / "b");
    for (const char *name : {"1.jpg", "1.raw", "1.xmp"})
        writeFile(folder / name, name);
    // The sidecar serves both pictures, so it stays for 1.raw and is gone from here once that has
    // left too.
    files::move(folder / "1.jpg", folder / "b/1.jpg");
    EXPECT_THAT(names(folder.path()), testing::ElementsAre("1.raw", "1.xmp", "b"));
    files::move(folder / "1.raw", folder / "b/1.raw", {Existing::Replace, {}, {}});
    EXPECT_THAT(names(folder.path()), testing::ElementsAre("b"));
    EXPECT_THAT(names(folder / "b"), testing::ElementsAre("1.jpg", "1.raw", "1.xmp"));
}

TEST(FileReplacement, KeepsWhatBelongsToTheFile)
{
    TempFolder folder;
    makePicture(folder / "a.jpg", "old", false);
    fs::permissions(folder / "a.jpg", fs::perms(0440));
    fs::create_symlink("a.jpg", folder / "link");
    {
        // Goes out of scope without replace(), so the half-written version must vanish; the names
        // below would show it.
        FileReplacement unfinished(folder / "a.jpg");
        unfinished.write("half");
    }
    // Through the link, the new content has to reach a.jpg while the link remains a link.
    FileReplacement version(folder / "link");
    version.write("new");
    version.replace();
    EXPECT_EQ(readFile(folder / "a.jpg"), "new");
    EXPECT_TRUE(fs::is_symlink(folder / "link"));
    EXPECT_EQ(fs::status(folder / "a.jpg").permissions(), fs::perms(0440));
    // The rating of 3 comes from the three letters of "old"; nothing sets one on the new version.
    EXPECT_EQ(ExtendedAttributes(folder / "a.jpg").value(AttributeNames::rating), 3.0);
    EXPECT_THAT(names(folder.path()), testing::ElementsAre("a.jpg", "a.xmp", "link"));

    FileReplacement other(folder / "a.jpg");
    EXPECT_EQ(errorOf([&] { other.placeNew(); }), std::errc::file_exists);
}
