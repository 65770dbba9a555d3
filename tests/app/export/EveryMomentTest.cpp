// Another program saves a picture while a command works with it: once right before each question that the
// command asks the disk. So what chance would show once in a week happens each time.

#include "Moment.h"
#include "ProgramUpToCommands.h"
#include "Setting.h"
#include "StoredEdits.h"
#include "fileCommands.h"
#include "imageEdits.h"
#include "saveImage.h"
#include "support.h"

#include <algorithm>
#include <climits>
#include <thread>
#include <tuple>

#include <QApplication>
#include <QWidget>

namespace fs = std::filesystem;

namespace {

// How another program saves. It opens no file that has gone.
struct Way {
    const char *name;
    void (*save)(const fs::path &file, const std::string &bytes);
};
const Way ways[] = {
    {"ReplacesTheFile",
        [](const fs::path &file, const std::string &bytes) {
            writeFile(file.string() + '~', bytes);
            fs::rename(file.string() + '~', file);
        }},
    {"WritesIntoTheFile",
        [](const fs::path &file, const std::string &bytes) {
            if (fs::exists(file))
                writeFile(file, bytes);
        }},
};

struct EveryMomentTest : TestWithFolder, ProgramUpToCommands {
    EveryMomentTest()
    {
        Setting<bool>("MoveToTrashAlertSuppress").set(true);
        fs::create_directory(folder / "shown");
        directory = root.directoryAtPath(folder / "shown");
        scan = directory->scan();
        run("mkdir elsewhere && convert -size 48x32 gradient:red-blue old.jpg"
            " && exiftool -q -overwrite_original -DateTimeOriginal='2020:01:01 10:00:00' old.jpg"
            " && exiftool -q -Artist=Somebody -o new.jpg old.jpg");
        // Some commands refuse to work with a file that is another by now, and say so.
        QObject::connect(&alerts, &QTimer::timeout, [] {
            if (QWidget *alert = QApplication::activeModalWidget())
                alert->close();
        });
        alerts.start(1);
    }

    static std::string nameOf(int number) { return 'n' + std::to_string(1000 + number) + ".jpg"; }

    // With stars, a keyword and a turn, in a window.
    ImageList makePictures(int first, int end)
    {
        const std::string bytes = readFile(folder / "old.jpg");
        for (int i = first; i < end; ++i)
            writeFile(folder / "shown" / nameOf(i), bytes);
        ImageList images;
        for (int i = first; i < end; ++i) {
            const auto isWanted = [&](const auto &image) { return image->path().filename() == nameOf(i); };
            EXPECT_TRUE(waitFor([&] { return std::ranges::any_of(directory->images(), isWanted); }));
            images.append(*std::ranges::find_if(directory->images(), isWanted));
            images.last()->facts();
        }
        imageEdits::rotateRight(images);
        imageEdits::addKeyword(images, "mine");
        imageEdits::setRating(images, 4);
        waitUntilWritten();
        return images;
    }

    void waitUntilWritten()
    {
        EXPECT_TRUE(waitFor([&] { return !undo.commands().isBusy() && edits.saveChanges(); }));
    }

    void save(const std::shared_ptr<IVImage> &image)
    {
        std::atomic<bool> isDone = false;
        std::jthread worker([&] {
            try {
                saveImage(*image, image->path(), {}, {.replaces = true});
            } catch (const std::runtime_error &) { // the other program was faster
            }
            isDone = true;
        });
        EXPECT_TRUE(waitFor([&] { return isDone.load(); }));
    }

    void rate(const std::shared_ptr<IVImage> &image)
    {
        imageEdits::setRating({image}, 5);
        waitUntilWritten();
    }

    void rateForUndo(const std::shared_ptr<IVImage> &image)
    {
        imageEdits::setRating({image}, 2);
        waitUntilWritten();
    }

    void undoLast(const std::shared_ptr<IVImage> &)
    {
        undo.undoManager().undo();
        waitUntilWritten();
    }

    void rename(const std::shared_ptr<IVImage> &image)
    {
        fileCommands::rename(image->path(), "renamed " + image->name(), nullptr);
    }

    void move(const std::shared_ptr<IVImage> &image)
    {
        bool isDone = false;
        fileCommands::moveInto({image->path()}, folder / "elsewhere", [&] { isDone = true; });
        EXPECT_TRUE(waitFor([&] { return isDone; }));
    }

    void trash(const std::shared_ptr<IVImage> &image) { fileCommands::moveToTrash({image->path()}, nullptr); }

    QTimer alerts;
    std::shared_ptr<IVDirectory> directory;
    std::shared_ptr<IVDirectory::Scan> scan;
};

struct Command {
    using Function = void (EveryMomentTest::*)(const std::shared_ptr<IVImage> &);
    const char *name;
    Function take;
    int rating = 4; // afterwards
    Function prepare = nullptr;
};
const Command commands[] = {
    {"Save", &EveryMomentTest::save},
    {"Rate", &EveryMomentTest::rate, 5},
    {"Undo", &EveryMomentTest::undoLast, 4, &EveryMomentTest::rateForUndo},
    {"Rename", &EveryMomentTest::rename},
    {"Move", &EveryMomentTest::move},
    {"Trash", &EveryMomentTest::trash},
};

void PrintTo(const Command &command, std::ostream *out)
{
    *out << command.name;
}

void PrintTo(const Way &way, std::ostream *out)
{
    *out << way.name;
}

// What a command and another program have done to a picture.
struct Trial {
    std::shared_ptr<IVImage> image;
    fs::path file; // where it was
    std::string moment = {};
    bool wasSaved = false; // by the other program

    // Empty when it has all that its user has said, and what the other program has saved is still there.
    std::string difference(int rating) const
    {
        Edits stored;
        try {
            stored = StoredEdits::read(image->path()).edits;
        } catch (const fs::filesystem_error &) { // it may be on its way
            return "no file";
        }
        for (const auto &[edits, place] :
            {std::pair(image->facts().edits, "in the window"), {stored, "on disk"}}) {
            if (edits.rating != rating || edits.keywords != QStringList("mine"))
                return std::to_string(edits.rating) + " stars and the keywords '"
                    + edits.keywords.join(',').toStdString() + "' " + place;
        }
        const auto isByOther = [](const fs::path &file) {
            return readFile(file).find("Somebody") != std::string::npos;
        };
        return !wasSaved || isByOther(image->path()) || isByOther(file) ? "" : "only the old content";
    }
};

class EveryMomentOfTest : public EveryMomentTest,
                          public testing::WithParamInterface<std::tuple<Command, Way>> { };

TEST_P(EveryMomentOfTest, LeavesStarsAndKeywordsWhileAnotherProgram)
{
    const auto &[command, way] = GetParam();
    const std::string newer = readFile(folder / "new.jpg");
    std::vector<Trial> trials;
    const auto take = [&](const std::shared_ptr<IVImage> &image, int number) {
        if (command.prepare)
            (this->*command.prepare)(image);
        Trial trial{image, image->path()};
        const Moment moment(trial.file.stem(), number, [&] {
            way.save(trial.file, newer);
            trial.wasSaved = fs::exists(trial.file);
        });
        (this->*command.take)(image);
        const int calls = moment.end();
        trial.moment = Moment::name();
        trials.push_back(trial);
        return calls;
    };

    const int calls = take(makePictures(0, 1).first(), INT_MAX);
    int number = 0;
    for (const auto &image : makePictures(1, calls + 1))
        take(image, number++);

    if (waitFor([&] {
            return std::ranges::all_of(
                trials, [&](const Trial &trial) { return trial.difference(command.rating).empty(); });
        }))
        return;
    for (const Trial &trial : trials)
        EXPECT_EQ(trial.difference(command.rating), "") << "before " << trial.moment;
}

INSTANTIATE_TEST_SUITE_P(Commands, EveryMomentOfTest,
    testing::Combine(testing::ValuesIn(commands), testing::ValuesIn(ways)), [](const auto &test) {
        return std::string(std::get<Command>(test.param).name) + std::get<Way>(test.param).name;
    });

} // namespace
