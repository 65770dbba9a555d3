#include "fileCommands.h"

#include "IVEditingManager.h"
#include "IVUndoManager.h"
#include "KXFileOperation.h"
#include "Setting.h"
#include "support.h"

namespace fs = std::filesystem;

namespace {

class FileCommandsTest : public testing::Test {
protected:
    FileCommandsTest()
    {
        for (const char *name : {"a.jpg", "b.jpg"})
            writeFile(folder / name, name);
    }

    void paste(const fs::path &target)
    {
        fileCommands::paste(target);
        finish();
    }

    void finish()
    {
        EXPECT_TRUE(waitFor([&] { return operations.numberOfTasks() == 0; }));
    }

    Settings settings;
    TempFolder folder;
    IVEditingManager edits;
    KXFileOperation operations;
    IVUndoManager undo;
};

} // namespace

TEST_F(FileCommandsTest, CopyPasteAndCut)
{
    fs::create_directory(folder / "copies");
    fileCommands::copy({folder / "a.jpg"});
    paste(folder / "copies");
    EXPECT_EQ(readFile(folder / "copies/a.jpg"), "a.jpg");
    fileCommands::cut({folder / "b.jpg"});
    paste(folder / "copies");
    EXPECT_EQ(readFile(folder / "copies/b.jpg"), "b.jpg");
    EXPECT_FALSE(fs::exists(folder / "b.jpg"));
    EXPECT_FALSE(fileCommands::canPaste());

    fs::rename(folder / "copies", folder / "renamed");
    KXFSRef::moved(folder / "copies", folder / "renamed");
    undo.undoManager().undo();
    finish();
    EXPECT_EQ(readFile(folder / "b.jpg"), "b.jpg");
    undo.undoManager().undo();
    EXPECT_TRUE(fs::is_empty(folder / "renamed"));
    EXPECT_EQ(readFile(folder / "a.jpg"), "a.jpg");
    EXPECT_FALSE(undo.undoManager().canRedo());
}

TEST_F(FileCommandsTest, BringsBackWhatIsInTheTrash)
{
    const auto image = IVImage::imageWithPath(folder / "a.jpg");
    image->editingObject().change([](Edits &edits) { edits.rating = 4; });
    {
        const NextAlert question("Cancel", true);
        EXPECT_FALSE(fileCommands::moveToTrash({folder / "a.jpg"}, nullptr));
        EXPECT_TRUE(question.wasShown());
    }
    {
        const NextAlert question("Proceed", true);
        EXPECT_TRUE(fileCommands::moveToTrash({folder / "a.jpg"}, nullptr));
        EXPECT_TRUE(question.wasShown());
    }
    EXPECT_TRUE(fileCommands::moveToTrash({folder / "b.jpg"}, nullptr)); // asks no more
    EXPECT_TRUE(fs::is_empty(folder.path()));
    image->editingObject().change([](Edits &edits) { edits.flagged = true; });

    writeFile(folder / "b.jpg", "another");
    EXPECT_EQ(undo.undoManager().undoText(), "Move To Trash");
    undo.undoManager().undo();
    EXPECT_EQ(readFile(folder / "b.jpg"), "another");
    EXPECT_EQ(readFile(folder / "b 1.jpg"), "b.jpg");
    undo.undoManager().undo();
    EXPECT_EQ(image->path(), folder / "a.jpg");
    edits.saveChanges();
    const Edits stored = IVImage(KXFSRef::fsRefForPath(folder / "a.jpg")).edits();
    EXPECT_TRUE(stored.rating == 4 && stored.flagged);
    EXPECT_FALSE(undo.undoManager().canRedo());
}

TEST_F(FileCommandsTest, DeletesWhatHasNoTrashIfAllowed)
{
    Setting<bool>("MoveToTrashAlertSuppress").set(true);
    writeFile(folder / "._a.jpg", "");
    writeFile(folder / "a.xmp", "");
    const fs::path trash = fs::path(getenv("XDG_DATA_HOME")) / "Trash";
    fs::remove_all(trash);
    writeFile(trash, "in the way");
    const auto deleteFiles = [&](const fileCommands::Paths &files, const QString &answer) {
        const NextAlert question(answer);
        fileCommands::moveToTrash(files, nullptr);
        return question.text();
    };

    EXPECT_TRUE(deleteFiles({folder / "a.jpg"}, "Cancel").startsWith("“a.jpg” can't be moved to the Trash."));
    EXPECT_TRUE(fs::exists(folder / "a.jpg"));
    deleteFiles({folder / "a.jpg"}, "Delete");
    EXPECT_EQ(output("ls -A " + quoted(folder.path())), "b.jpg\n");
    EXPECT_FALSE(undo.undoManager().canUndo());
    fs::remove(trash);
}

TEST_F(FileCommandsTest, TellsWhyAFileKeepsItsName)
{
    const NextAlert alert("Ok");
    EXPECT_FALSE(fileCommands::rename(folder / "a.jpg", "b.jpg", nullptr));
    EXPECT_THAT(alert.text().toStdString(), testing::HasSubstr("already taken"));
    EXPECT_TRUE(fileCommands::rename(folder / "a.jpg", "../c.jpg", nullptr));
    EXPECT_EQ(readFile(folder / "..:c.jpg"), "a.jpg");

    const auto odd = folder / "caf\xe9.jpg";
    writeFile(odd, "odd");
    EXPECT_FALSE(fileCommands::rename(odd, QString::fromStdString(odd.filename()), nullptr));
    EXPECT_EQ(readFile(odd), "odd");

    EXPECT_EQ(fileCommands::createUntitledFolder(folder.path(), nullptr), folder / "untitled folder");
    EXPECT_EQ(fileCommands::createUntitledFolder(folder.path(), nullptr), folder / "untitled folder 1");
}

TEST_F(FileCommandsTest, TakesBackANewNameWhereverTheFileIs)
{
    EXPECT_TRUE(fileCommands::rename(folder / "a.jpg", "c.jpg", nullptr));
    fs::create_directory(folder / "elsewhere");
    fs::rename(folder / "c.jpg", folder / "elsewhere/c.jpg");
    KXFSRef::moved(folder / "c.jpg", folder / "elsewhere/c.jpg");
    undo.undoManager().undo();
    EXPECT_EQ(readFile(folder / "elsewhere/a.jpg"), "a.jpg");
    undo.undoManager().redo();
    EXPECT_EQ(readFile(folder / "elsewhere/c.jpg"), "a.jpg");
}
