#include "ThumbnailManager.h"
#include "CameraItem.h"
#include "Metadata.h"
#include "ProgramUpToCommands.h"
#include "ScreenColors.h"
#include "support.h"
#include "systemImages.h"

#include <set>

#include <QColorSpace>

namespace {

namespace fs = std::filesystem;

class ThumbnailManagerTest : public TestWithFolder, protected ProgramUpToCommands {
protected:
    ThumbnailManagerTest() { start(); }

    // A new run of the program.
    void start()
    {
        manager.reset();
        manager = std::make_unique<ThumbnailManager>(file);
        QObject::connect(manager.get(), &ThumbnailManager::available, &owner,
            [this](const auto &image) { available.push_back(image); });
        QObject::connect(manager.get(), &ThumbnailManager::failed, &owner,
            [this](const auto &image) { failed.push_back(image); });
    }

    std::shared_ptr<IVImage> makeImage(const std::string &name, const std::string &options) const
    {
        output("convert " + options + " " + quoted(folder / name));
        return IVImage::imageWithPath(folder / name);
    }

    // Waits for the thumbnail that is built next.
    QImage build(const std::shared_ptr<IVImage> &image, QSize box = {200, 200})
    {
        available.clear();
        manager->setWanted(&owner, {image}, box);
        EXPECT_TRUE(waitFor([&] { return !available.empty(); }));
        return manager->thumbnail(image, box).toImage();
    }

    static bool isLike(const QImage &image, int x, int y, QColor color)
    {
        const QColor found = image.pixelColor(x, y);
        return std::abs(found.red() - color.red()) + std::abs(found.green() - color.green())
            + std::abs(found.blue() - color.blue())
            < 30;
    }

    const fs::path file = folder / "thumbs.db";
    QObject owner;
    std::vector<std::shared_ptr<IVImage>> available, failed;
    std::unique_ptr<ThumbnailManager> manager;
};

TEST_F(ThumbnailManagerTest, AsksACameraOnceForAPreview)
{
    struct Item : CameraItem {
        qint64 size() const override { return 1; }
        QDateTime date() const override { return {}; }
        Preview preview(const std::stop_token &) const override { return {"P1 1 1 1\n"}; }
        void download(const fs::path &, const std::stop_token &, const Progress &) const override { }
        bool wasThere(std::chrono::steady_clock::time_point, const std::stop_token &) const override
        {
            return true;
        }
    };
    const auto image = std::make_shared<IVImage>(
        KXFSRef::fsRefForFile("/Devices/Camera/a.jpg", {.inode = 1}), std::make_shared<Item>());
    ASSERT_FALSE(build(image).isNull());
    manager->setWanted(&owner, {image}, {200, 200}); // as at each step of scrolling
    EXPECT_FALSE(manager->isBusy());
}

TEST_F(ThumbnailManagerTest, ShowsThePictureWithItsEdits)
{
    // Red at the left, blue at the right; the camera was held upright.
    const auto image = makeImage("a.tiff", "-size 450x600 xc:red xc:blue +append -orient RightTop");
    QImage thumbnail = build(image);
    EXPECT_EQ(thumbnail.size(), QSize(133, 200));
    EXPECT_TRUE(isLike(thumbnail, 66, 20, Qt::red));
    EXPECT_TRUE(isLike(thumbnail, 66, 180, Qt::blue));
    EXPECT_EQ(image->size(), QSize(600, 900));

    // Once from the file and once from its copy in the database.
    for (const int side : {100, 101}) {
        SCOPED_TRACE(side);
        image->editingObject().change([&](Edits &edits) {
            edits.frames[Edits::AllFrames] = {.orientation = 1, .crop = QRect(450, 0, side, side)};
        });
        EXPECT_TRUE(waitFor([&] { return manager->thumbnail(image, {200, 200}).height() == side; }));
        EXPECT_TRUE(isLike(manager->thumbnail(image, {200, 200}).toImage(), 50, 50, Qt::blue));
    }
}

// What is stored stays as it was.
TEST_F(ThumbnailManagerTest, FollowsTheScreensColors)
{
    const QColor grass(60, 160, 40);
    const auto image = makeImage("a.tiff", "-size 450x600 'xc:rgb(60,160,40)'");
    const auto becomes = [&](const QColor &color) {
        return waitFor([&] {
            return isLike(manager->thumbnail(image, {200, 200}).toImage(), 50, 50, color);
        });
    };
    build(image);
    EXPECT_TRUE(becomes(grass));
    for (int i = 0; i < 2; ++i) {
        ScreenColors::shared().setProfile(QColorSpace(QColorSpace::ProPhotoRgb).iccProfile());
        EXPECT_TRUE(becomes(
            QColorSpace(QColorSpace::SRgb).transformationToColorSpace(QColorSpace::ProPhotoRgb).map(grass)));
        ScreenColors::shared().setProfile({});
        EXPECT_TRUE(becomes(grass));
    }
}

TEST_F(ThumbnailManagerTest, TakesUnchangedFilesFromTheDatabase)
{
    installSystemImages(); // for the animation
    const auto image = makeImage("a.jpg", "-size 900x600 xc:red");
    const auto clear = makeImage("b.png", "-size 900x600 xc:none");
    const auto pages = makeImage("c.tiff", "-size 90x60 xc:red xc:blue");
    const auto animation = makeImage("d.gif", "-size 90x60 -delay 5 xc:red xc:blue");
    for (const auto &each : {image, clear, pages, animation})
        build(each);
    start();
    const auto sql = [&](const std::string &statement) {
        return output("sqlite3 " + quoted(file) + " " + quoted(statement));
    };
    EXPECT_EQ(sql("select name from Thumbnail order by name"), "a.jpg\nb.png\nc.tiff\n");
    const std::string copy = quoted(folder / "copy.jpg");
    sql("select writefile(" + copy + ", thumbnail) from Thumbnail where name = 'a.jpg'");
    EXPECT_THAT(output("djpeg " + copy + " | head -c 15"), testing::StartsWith("P6\n400 267\n"));

    // The copy tells that it was used, since it has another colour by now.
    makeImage("copy.jpg", "-size 400x267 xc:lime");
    sql("update Thumbnail set thumbnail = readfile(" + copy + ") where name = 'a.jpg'");
    EXPECT_EQ(build(clear).pixelColor(50, 50).alpha(), 0);
    const auto again = IVImage::imageWithPath(image->path());
    EXPECT_TRUE(isLike(build(again), 100, 60, QColor(0, 255, 0)));
    EXPECT_EQ(again->size(), QSize(900, 600));

    manager->refresh({again});
    EXPECT_TRUE(waitFor([&] {
        return isLike(manager->thumbnail(again, {200, 200}).toImage(), 100, 60, Qt::red);
    }));
}

TEST_F(ThumbnailManagerTest, BringsAFilesOwnStarsBackWithItsFolder)
{
    auto image = makeImage("a.jpg", "-size 90x60 xc:red");
    output("exiftool -q -overwrite_original -XMP:Rating=3 " + quoted(folder / "a.jpg"));
    image = IVImage::imageWithPath(folder / "a.jpg");
    build(image);
    manager->setWanted(&owner, {}, {200, 200});
    available.clear();

    image.reset();
    image = IVImage::imageWithPath(folder / "a.jpg");
    build(image);
    EXPECT_EQ(image->knownEdits().rating, 3);
    EXPECT_EQ(image->size(), QSize(90, 60));
}

TEST_F(ThumbnailManagerTest, ShowsANamesakeAsItself)
{
    build(makeImage("a.jpg", "-size 90x60 xc:red"));
    manager->setWanted(&owner, {}, {200, 200});
    run("convert -size 90x60 xc:blue b.jpg && mv b.jpg a.jpg");
    EXPECT_TRUE(isLike(build(IVImage::imageWithPath(folder / "a.jpg")), 40, 30, Qt::blue));
}

TEST_F(ThumbnailManagerTest, StoresWhatIsInMemoryForTheVersionThatItWasReadFrom)
{
    const auto viewed = makeImage("a.jpg", "-size 90x60 xc:red");
    const auto picture = viewed->load();
    makeImage("a.jpg", "-size 90x60 xc:blue"); // and nobody has heard of it yet
    build(viewed);
    start();
    EXPECT_TRUE(isLike(build(IVImage::imageWithPath(folder / "a.jpg")), 40, 30, Qt::blue));
}

TEST_F(ThumbnailManagerTest, BuildsWhatOthersHaveMovedWhenItIsFoundAgain)
{
    fs::create_directory(folder / "in");
    const auto image = makeImage("in/a.jpg", "-size 90x60 xc:red");
    fs::rename(folder / "in", folder / "out");
    manager->setWanted(&owner, {image}, {200, 200});
    EXPECT_TRUE(waitFor([&] { return !manager->isBusy(); }));
    EXPECT_TRUE(failed.empty());
    KXFSRef::moved(folder / "in", folder / "out");
    EXPECT_TRUE(waitFor([&] { return !available.empty(); }));
}

TEST_F(ThumbnailManagerTest, PassesOverARowThatTellsNoSize)
{
    const auto image = makeImage("a.jpg", "-size 900x600 xc:red");
    build(image);
    start();
    const std::vector<uint8_t> nothing = KXImageIO::Metadata().serialize();
    const QByteArray hex = QByteArray(reinterpret_cast<const char *>(nothing.data()), nothing.size()).toHex();
    output("sqlite3 " + quoted(file) + " \"update Thumbnail set metadata = x'" + hex.toStdString() + "'\"");
    EXPECT_EQ(build(IVImage::imageWithPath(image->path())).size(), QSize(200, 133));
}

TEST_F(ThumbnailManagerTest, TellsFilesOfTheSameDateApart)
{
    const auto after = [&](const std::string &command) {
        run(command + " && touch -d 2001-01-01 *.bmp");
        start();
        return build(IVImage::imageWithPath(folder / "a.bmp"));
    };
    EXPECT_TRUE(isLike(after("convert -size 9x9 xc:red a.bmp"), 4, 4, Qt::red));
    EXPECT_TRUE(isLike(after("convert -size 20x20 xc:blue bmp:- > a.bmp"), 4, 4, Qt::blue));
    EXPECT_TRUE(isLike(after("convert -size 20x20 xc:red b.bmp && mv b.bmp a.bmp"), 4, 4, Qt::red));
    // Only the file beside it tells that anything has changed.
    EXPECT_TRUE(isLike(
        after("convert -size 20x20 xc:blue bmp:- > a.bmp && touch -d 2000-01-01 a.xmp"), 4, 4, Qt::blue));
}

TEST_F(ThumbnailManagerTest, ForgetsFilesThatAreGone)
{
    const std::string count = "sqlite3 " + quoted(file) + " 'select count(*) from Thumbnail'";
    for (const char *name : {"a.png", "b.png"})
        build(makeImage(name, "-size 90x60 xc:red"));
    fs::remove(folder / "a.png");
    EXPECT_TRUE(waitFor([&] { return output(count) == "2\n"; }));
    const auto scan = root.directoryAtPath(folder.path())->scan();
    EXPECT_TRUE(waitFor([&] { return output(count) == "1\n"; }));
}

TEST_F(ThumbnailManagerTest, BuildsOnlyWhatIsWantedInItsOrder)
{
    ImageList many{makeImage("0.png", "-size 1000x1000 xc:red")};
    for (int i = 1; i < 60; ++i) {
        const fs::path copy = folder / (std::to_string(i) + ".png");
        fs::copy_file(many.first()->path(), copy);
        many.append(IVImage::imageWithPath(copy));
    }
    QObject other;
    manager->setWanted(&other, many, {100, 100});
    manager->setWanted(&owner, {many.back()}, {100, 100});
    manager->setWanted(&other, {many.first()}, {100, 100});
    EXPECT_TRUE(waitFor([&] {
        return !manager->thumbnail(many.first(), {100, 100}).isNull()
            && !manager->thumbnail(many.back(), {100, 100}).isNull();
    }));
    const int extra = RAOperationQueue::numberOfCPUs(); // were at work when the wishes changed
    EXPECT_LE(available.size(), size_t(2 + extra));
}

TEST_F(ThumbnailManagerTest, GoesOnAfterPicturesThatFail)
{
    writeFile(folder / "bad.jpg", "no picture");
    const auto bad = IVImage::imageWithPath(folder / "bad.jpg");
    const auto good = makeImage("good.jpg", "-size 90x60 xc:red");
    manager->setWanted(&owner, {bad, good}, {200, 200});
    EXPECT_TRUE(waitFor([&] { return !failed.empty() && !available.empty(); }));
    EXPECT_EQ(failed, std::vector{bad});
    EXPECT_EQ(manager->thumbnail(good, {200, 200}).size(), QSize(90, 60));

    output("convert -size 90x60 xc:red " + quoted(bad->path()));
    available.clear();
    bad->contentChanged();
    EXPECT_TRUE(waitFor([&] { return !available.empty(); }));
}

} // namespace
