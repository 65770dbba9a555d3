#include "PictureMark.h"

#include "support.h"

using KXImageIO::PictureMark;
using namespace std::string_literals;

TEST(PictureMarkTest, outlivesWhatProgramsWriteBesideThePixels)
{
    const TempFolder folder;
    const std::string there = "cd " + quoted(folder.path()) + " && ";
    output(there + "convert -size 200x100 -seed 1 plasma: one.jpg"
        + " && exiftool -q -overwrite_original -DateTimeOriginal='2021:02:03 04:05:06' one.jpg"
        + " && convert -size 200x100 -seed 2 plasma: other.jpg && convert -size 100x200 plasma: tall.jpg");
    const std::string date = "exiftool -q -m -overwrite_original -tagsFromFile $1 -DateTimeOriginal ";
    const std::pair<std::string, std::string> formats[] = {
        {"a.jpg", "cp $1 a.jpg"},
        {"a.png", "convert $1 a.png && " + date + "a.png"},
        {"a.tif", "convert $1 a.tif && " + date + "a.tif"},
        {"a.heic", "heif-enc $1 -o a.heic >/dev/null"},
        {"a.avif", "heif-enc -A $1 -o a.avif >/dev/null 2>&1"},
    };
    for (const auto &[name, convert] : formats) {
        const auto markOf = [&](const char *picture) {
            output(there + "set -- " + picture + "; " + convert);
            return PictureMark::of(folder / name);
        };
        const PictureMark mark = markOf("one.jpg");
        EXPECT_EQ(mark.time, 1612325106) << name;
        output(there + "exiftool -q -overwrite_original -Artist=me -XMP:Rating=3 -XMP:Title="
            + std::string(3000, 'x') + " " + name);
        EXPECT_EQ(PictureMark::of(folder / name), mark) << name;

        const PictureMark other = markOf("other.jpg");
        EXPECT_TRUE(other.hasOtherPixels(mark)) << name;
        EXPECT_FALSE(other.hasOtherTime(mark)) << name; // it tells none
        EXPECT_FALSE(other.hasOtherShape(mark)) << name;
        EXPECT_TRUE(markOf("tall.jpg").hasOtherShape(mark)) << name;
    }
}

TEST(PictureMarkTest, tellsWhenAMovieWasMade)
{
    const TempFolder folder;
    output("cd " + quoted(folder.path())
        + " && ffmpeg -v error -f lavfi -i color=s=64x32:d=0.1 -metadata creation_time=2021-02-03T04:05:06Z"
          " a.mp4 && exiftool -q -Artist=me -o b.mp4 a.mp4");
    const PictureMark mark = PictureMark::of(folder / "a.mp4");
    EXPECT_EQ(mark.time, 1612325106);
    EXPECT_NE(mark.pixels, 0u);
    EXPECT_EQ(PictureMark::of(folder / "b.mp4"), mark);
}

// Whatever a file claims, it takes a moment.
TEST(PictureMarkTest, isUnknownWhereAFileMakesNoSense)
{
    const TempFolder folder;
    const auto file = folder / "picture";
    for (const char *name : {"a.jpg", "a.png", "a.tif", "a.heic"}) {
        output("cd " + quoted(folder.path()) + " && convert -size 64x64 -seed 1 plasma: " + name);
        const std::string whole = readFile(folder / name);
        for (size_t size = 0; size < whole.size(); size += 1 + size / 8) {
            writeFile(file, whole.substr(0, size));
            PictureMark::of(file);
            std::string torn = whole;
            torn.replace(size, 4, "\xff\xff\xff\xff", 0, std::min<size_t>(4, whole.size() - size));
            writeFile(file, torn);
            PictureMark::of(file);
        }
    }
    for (const std::string &start :
        {"II*\0\x08\0\0\0"s, "\0\0\0\0ftyp"s, "\x89PNG\r\n\x1a\n"s, "\xff\xd8"s}) {
        writeFile(file, start + std::string(1 << 20, '\xff'));
        PictureMark::of(file);
        writeFile(file, start + std::string(1 << 20, '\0'));
        EXPECT_EQ(PictureMark::of(file).time, 0);
    }
}
