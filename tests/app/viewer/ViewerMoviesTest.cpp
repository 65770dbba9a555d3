#include "ImageWindowControllerTest.h"

#include "CameraItem.h"
#include "IVPlayerView.h"
#include "MediaPlayer.h"
#include "MoviePlayback.h"
#include "MoviePoster.h"
#include "Slideshow.h"
#include "SlideshowMusic.h"

#include <QElapsedTimer>
#include <QLabel>

using namespace std::chrono_literals;

namespace {

bool playsMovies = false;

class ViewerMoviesTest : public ImageWindowControllerTest {
protected:
    ViewerMoviesTest()
    {
        playsMovies = true;
        // In a fresh home, the first search for plug-ins takes longer than a test waits.
        EXPECT_TRUE(MediaPlayer::isAvailable());
    }

    // Red for ten seconds, then green, then blue.
    void makeMovie(const char *name, const std::string &options = "-pix_fmt yuv420p") const
    {
        output("ffmpeg -v error -f lavfi -i "
               "'color=0xc02020:s=640x160:r=5:d=10[a];color=0x20c020:s=640x160:r=5:d=10[b];"
               "color=0x2020c0:s=640x160:r=5:d=10[c];[a][b][c]concat=3' "
            + options + " " + quoted(folder / name));
    }
    MoviePlayback &movie() const { return *canvas().movie(); }
    bool showsColor(QColor color, QPointF place = {0.5, 0.4}) const
    {
        return waitFor([&] {
            const QImage screen = canvas().grab().toImage();
            const QColor seen =
                screen.pixelColor(int(place.x() * screen.width()), int(place.y() * screen.height()));
            return std::max({std::abs(seen.red() - color.red()), std::abs(seen.green() - color.green()),
                       std::abs(seen.blue() - color.blue())})
                <= 5;
        });
    }
    bool says(const QString &words) const
    {
        return waitFor([&] {
            return std::ranges::any_of(canvas().findChildren<QLabel *>(),
                [&](const QLabel *label) { return label->isVisible() && label->text() == words; });
        });
    }
    void click(const char *button) const { canvas().findChild<QToolButton *>(button)->click(); }

    const QColor red{0xc02020};
    const QColor green{0x20c020};
    const QColor blue{0x2020c0};
};

} // namespace

TEST_F(ViewerMoviesTest, SkipsWhilePausedAndReturnsToTheStartAtTheEnd)
{
    displayPrefs.autoplayVideos.set(false);
    makeMovie("m\xff.mp4");
    viewer = ImageWindowController::viewerWithPath(folder / "m\xff.mp4");
    ASSERT_TRUE(says("00:30"));
    EXPECT_FALSE(movie().isPlaying());
    click("skip_forward");
    EXPECT_TRUE(showsColor(green) && says("00:15"));
    movie().seek(29s);
    EXPECT_TRUE(showsColor(blue));
    press(Qt::Key_Space);
    EXPECT_TRUE(movie().isPlaying());
    press(Qt::Key_L);
    EXPECT_EQ(movie().rate(), 1.25);
    EXPECT_TRUE(waitFor([&] { return !movie().isPlaying(); }));
    EXPECT_TRUE(showsColor(red) && says("00:00"));
}

TEST_F(ViewerMoviesTest, FillsTheScreenWithASmallMovie)
{
    makeMovie("a.mp4");
    open("a.mp4");
    actions.run("zoomToFit");
    actions.run("toggleFullScreen");
    ASSERT_TRUE(waitFor([&] { return viewer->size() == viewer->screen()->size(); }));
    EXPECT_TRUE(showsColor(red, {0.02, 0.5}));
}

TEST_F(ViewerMoviesTest, HeedsMatrixRangeAndLayout)
{
    displayPrefs.autoplayVideos.set(false);
    const std::pair<const char *, const char *> movies[]{
        {"709.mp4",
            "-vf scale=out_color_matrix=bt709 -pix_fmt yuv420p -colorspace bt709 -color_primaries bt709 "
            "-color_trc bt709"},
        {"full.mp4", "-pix_fmt yuvj420p"},
        {"444.mp4", "-pix_fmt yuv444p"},
        {"deep.mp4", "-pix_fmt yuv420p10le"},
        {"jpeg.avi", "-c:v mjpeg"},
    };
    for (const auto &[name, options] : movies) {
        SCOPED_TRACE(name);
        makeMovie(name, options);
        viewer = ImageWindowController::viewerWithPath(folder / name);
        ASSERT_TRUE(shows(name));
        EXPECT_TRUE(showsColor(red));
        movie().seek(15s);
        EXPECT_TRUE(showsColor(green));
        delete viewer;
    }
}

TEST_F(ViewerMoviesTest, PausesTheMovieOfAnotherWindowWhichGoesOnFromThere)
{
    displayPrefs.singleWindowPreview.set(false);
    makeMovie("m.mp4");
    open("m.mp4");
    EXPECT_TRUE(movie().isPlaying());
    movie().seek(21s);
    EXPECT_TRUE(showsColor(blue));
    const std::unique_ptr<ImageWindowController> other(
        ImageWindowController::viewerWithPath(folder / "m.mp4"));
    EXPECT_TRUE(waitFor([&] { return !movie().isPlaying(); }));
    const auto position = movie().position();
    movie().play();
    EXPECT_TRUE(waitFor([&] { return movie().position() > position; }));
    EXPECT_FALSE(other->findChild<ImageViewCanvas *>()->movie()->isPlaying());
}

TEST_F(ViewerMoviesTest, SaysThatAMovieCannotPlayAndPlaysTheNext)
{
    makeMovie("m.mp4");
    const TempFolder elsewhere;
    writeFile(elsewhere / "bad.mp4", std::string(5000, '\1'));
    open("m.mp4");
    MoviePlayback bad(IVImage::imageWithPath(elsewhere / "bad.mp4")->fsRef());
    canvas().findChild<IVPlayerView *>()->setMovie(&bad);
    bad.play();
    EXPECT_TRUE(says("This movie can't be played."));
    EXPECT_FALSE(bad.isPlaying());
    movie().stop();
    movie().play();
    EXPECT_TRUE(waitFor([&] { return movie().position() > 0s; }));
}

TEST_F(ViewerMoviesTest, PlaysWhileAnotherDiskIsSilent)
{
    const MemoryCard card;
    if (!card.isMounted())
        GTEST_SKIP();
    writeFile(card / "m.mp4", "nobody gets to see this");
    MoviePlayback stuck(KXFSRef::fsRefForPath(card / "m.mp4"));
    makeMovie("m.mp4");
    card.setSilent(true);
    stuck.play();
    open("m.mp4");
    EXPECT_TRUE(waitFor([&] { return movie().position() > 0s; }));
    card.setSilent(false);
}

TEST_F(ViewerMoviesTest, CopiesACamerasMovieOnlyWhenTheUserPlaysIt)
{
    struct Clip : CameraItem {
        qint64 size() const override { return 1; }
        QDateTime date() const override { return {}; }
        Preview preview(const std::stop_token &) const override { return {}; }
        void download(
            const std::filesystem::path &to, const std::stop_token &, const Progress &) const override
        {
            std::filesystem::copy_file(file, to);
            isCopied = true;
        }
        bool wasThere(std::chrono::steady_clock::time_point, const std::stop_token &) const override
        {
            return true;
        }
        std::filesystem::path file;
        mutable std::atomic<bool> isCopied = false;
    };
    makeMovie("m.mp4");
    const auto clip = std::make_shared<Clip>();
    clip->file = folder / "m.mp4";
    IVObjectsController list;
    list.setImages(
        {std::make_shared<IVImage>(KXFSRef::fsRefForFile("/Devices/Camera/clip.mp4", {.inode = 1}), clip)});
    viewer = ImageWindowController::viewerWithImage(list.imageAtIndex(0), list);
    ASSERT_TRUE(says("00:00"));
    EXPECT_FALSE(movie().isPlaying() || clip->isCopied);
    click("play");
    EXPECT_TRUE(waitFor([&] { return movie().position() > 0s; }));
    movie().stop();
    EXPECT_TRUE(showsColor(red) && says("00:30"));
}

TEST_F(ViewerMoviesTest, ShowsAPosterOfAStreamWithOneKeyFrame)
{
    displayPrefs.autoplayVideos.set(false);
    makeMovie("m.mts", "-c:v libx264 -pix_fmt yuv420p -t 8 -f mpegts");
    open("m.mts");
    EXPECT_TRUE(showsColor(red));
}

TEST_F(ViewerMoviesTest, PlaysTheLaterPartOfALongRecording)
{
    makeMovie("part2.mkv", "-pix_fmt yuv420p -g 5 -output_ts_offset 1000");
    open("part2.mkv");
    movie().seek(15s);
    EXPECT_TRUE(showsColor(green));
    movie().seek(29s);
    EXPECT_TRUE(showsColor(blue) && waitFor([&] { return !movie().isPlaying(); }));
}

TEST_F(ViewerMoviesTest, AShowGoesOnAtTheEndOfAMovie)
{
    slideshowPrefs.delay.set(3600);
    makeMovie("b2.mp4", "-pix_fmt yuv420p -t 1");
    open("b.png");
    press(Qt::Key_Space);
    viewer->findChild<Slideshow *>()->advance();
    EXPECT_TRUE(shows("b2.mp4"));
    EXPECT_FALSE(showsA<IVPlayerView>());
    EXPECT_TRUE(shows("c.png"));
}

TEST_F(ViewerMoviesTest, AShowGoesOnWhereItWasPausedInAMovie)
{
    makeMovie("b2.mp4");
    open("b.png");
    press(Qt::Key_Space);
    viewer->findChild<Slideshow *>()->advance();
    EXPECT_TRUE(showsColor(red));
    press(Qt::Key_Space);
    movie().seek(21s);
    press(Qt::Key_Space);
    QElapsedTimer sinceThen;
    sinceThen.start();
    EXPECT_TRUE(waitFor([this] { return showsA<SlideshowView>(); }) && showsColor(blue));
    EXPECT_LT(sinceThen.elapsed(), 20'000); // from its start, it would take as long
}

TEST_F(ViewerMoviesTest, APausedShowWaitsForAMovieThatPlays)
{
    makeMovie("b2.mp4");
    open("b.png");
    press(Qt::Key_Space);
    press(Qt::Key_Space);
    press(Qt::Key_Right);
    EXPECT_TRUE(showsColor(red) && movie().isPlaying());
    const auto *show = viewer->findChild<Slideshow *>();
    press(Qt::Key_Space);
    EXPECT_FALSE(movie().isPlaying());
    EXPECT_EQ(show->state(), Slideshow::State::Paused);
    press(Qt::Key_Space);
    EXPECT_EQ(show->state(), Slideshow::State::Playing);
}

TEST_F(ViewerMoviesTest, MusicOfAShowWaitsWhileAMovieIsHeard)
{
    const TempFolder music;
    output("ffmpeg -v error -f lavfi -i sine=d=600 " + quoted(music / "1.wav"));
    slideshowPrefs.delay.set(3600);
    slideshowPrefs.playMusic.set(true);
    slideshowPrefs.playlist.set(music.path());
    makeMovie("b2.mp4", "-f lavfi -i sine -pix_fmt yuv420p -t 2");
    open("b.png");
    press(Qt::Key_Space);
    auto *show = viewer->findChild<Slideshow *>();
    const auto isHeard = [show] {
        const auto *player = show->findChild<MediaPlayer *>();
        return player && player->playbackState() == MediaPlayer::PlayingState;
    };
    EXPECT_TRUE(waitFor(isHeard));
    show->advance();
    EXPECT_TRUE(waitFor([&] { return !isHeard(); }));
    EXPECT_TRUE(shows("b2.mp4"));
    EXPECT_TRUE(waitFor(isHeard) && shows("c.png"));
}

TEST_F(ViewerMoviesTest, MusicFollowsNoPlaylistToOtherFiles)
{
    const TempFolder music;
    output("ffmpeg -v error -f lavfi -i sine=d=7 " + quoted(folder / "private.mp4"));
    output("cd " + quoted(music.path())
        + " && ffmpeg -v error -f lavfi -i sine=d=1 2.wav a.aac a.aif a.flac a.m4a a.mka a.mp2 a.mp3 a.ogg "
          "a.opus a.wma a.wv");
    writeFile(music / "1.mp3",
        "<?xml version='1.0'?><MPD xmlns='urn:mpeg:dash:schema:mpd:2011' type='static' "
        "profiles='urn:mpeg:dash:profile:isoff-live:2011' mediaPresentationDuration='PT7S'><Period>"
        "<AdaptationSet mimeType='audio/mp4'><Representation id='1' bandwidth='1'><BaseURL>file://"
            + (folder / "private.mp4").string()
            + "</BaseURL><SegmentBase/></Representation></AdaptationSet></Period></MPD>");
    for (const auto &track : SlideshowMusic::tracksIn(music.path()))
        EXPECT_EQ(isMovieOrMusic(track, {}), track.filename() != "1.mp3") << track;
    SlideshowMusic show;
    show.play(music.path());
    const auto duration = [&] {
        const auto *player = show.findChild<MediaPlayer *>();
        return player ? player->duration() : 0;
    };
    EXPECT_TRUE(waitFor(duration));
    EXPECT_EQ(duration(), 1000);
}

// Lost once, when the player starts: a table of GLib, and Qt's way to a sound server that isn't there. The
// camera library loses a list of USB devices, and its drivers have to stay loaded to be known by name.
extern "C" const char *__lsan_default_suppressions()
{
    return "leak:libglib-2.0\nleak:libpulse\nleak:libusb";
}

// GStreamer's threads may end while the search for leaks looks at them, which it doesn't survive.
extern "C" int __lsan_is_turned_off()
{
    return playsMovies;
}

extern "C" int dlclose(void *)
{
    return 0;
}
