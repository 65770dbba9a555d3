
#include "CommandTarget.h"
#include "IVObjectsController.h"
#include "ProgramUpToCommands.h"
#include "arrangeImages.h"
#include "support.h"

namespace {

class ImageSortingTest : public TestWithFolder, protected ProgramUpToCommands {
protected:
    ImageSortingTest()
    {
        for (const char *name : {"a.jpg", "bb.jpg", "c.jpg"})
            writeFile(folder / name, name);
        fill(list);
        fill(other);
    }

    void fill(IVObjectsController &controller)
    {
        sorting.follow(controller);
        ImageList images;
        for (const char *name : {"a.jpg", "bb.jpg", "c.jpg"})
            images.append(IVImage::imageWithPath(folder / name));
        controller.setImages(images);
    }

    static std::string names(const IVObjectsController &controller)
    {
        std::string names;
        for (const auto &image : controller.allImages())
            names += image->name().toStdString() + ' ';
        return names;
    }

    IVObjectsController list;
    IVObjectsController other;
};

} // namespace

TEST_F(ImageSortingTest, PutsAllListsInTheOrderOfTheMenu)
{
    CommandTarget commands;
    sorting.addCommands(commands);
    EXPECT_TRUE(commands.command("sortByName")->checked());
    commands.command("sortDescending")->run();
    EXPECT_EQ(names(list), "c.jpg bb.jpg a.jpg ");
    EXPECT_EQ(names(other), "c.jpg bb.jpg a.jpg ");
    commands.command("sortBySize")->run();
    EXPECT_TRUE(waitFor([&] { return names(list).starts_with("bb.jpg") && names(other) == names(list); }));
    EXPECT_EQ(Setting<int>("SelectedSortType")(), 2);
    EXPECT_EQ(Setting<int>("SelectedSortOrdering")(), 101);
}

TEST_F(ImageSortingTest, FollowsWhatTheUserDoesToAList)
{
    list.moveImages({list.imageAtIndex(2)}, 0);
    EXPECT_EQ(names(list), "c.jpg a.jpg bb.jpg ");
    EXPECT_EQ(sorting.sortOrder().key, SortKey::Manual);
    EXPECT_EQ(other.sortOrder().key, SortKey::Manual);
}

TEST_F(ImageSortingTest, TheManualOrderHasNoDirection)
{
    CommandTarget commands;
    sorting.addCommands(commands);
    const auto choose = [&](const char *command) { commands.command(command)->run(); };
    choose("sortManually");
    list.moveImages({list.imageAtIndex(2)}, 0);
    choose("sortByName");
    choose("sortDescending");
    EXPECT_EQ(names(list), "c.jpg bb.jpg a.jpg ");
    choose("sortManually");
    EXPECT_FALSE(commands.command("sortAscending")->canRun());
    list.moveImages({list.imageAtIndex(2)}, 0);
    EXPECT_EQ(sorting.sortOrder(), SortOrder({SortKey::Manual, true}));
    choose("sortByName");
    EXPECT_EQ(names(list), "c.jpg bb.jpg a.jpg ");
}

TEST_F(ImageSortingTest, ArrangingIsAStepOfUndo)
{
    for (IVObjectsController *each : {&list, &other})
        each->setDirectories({root.directoryAtPath(folder.path())});
    const auto show = [&](const std::string &expected) {
        return waitFor([&] { return !list.isBusy() && names(list) == expected && names(other) == expected; });
    };
    ASSERT_TRUE(show("a.jpg bb.jpg c.jpg "));
    sorting.setSortOrder({SortKey::Manual});
    arrangeImages(list, {list.imageAtIndex(2)}, 0);
    ASSERT_TRUE(show("c.jpg a.jpg bb.jpg "));
    undo.undoManager().undo();
    EXPECT_TRUE(show("a.jpg bb.jpg c.jpg "));
    undo.undoManager().redo();
    EXPECT_TRUE(show("c.jpg a.jpg bb.jpg "));

    // From another order, back to that, and to the manual one that there was.
    sorting.setSortOrder({SortKey::Name, false});
    ASSERT_TRUE(show("c.jpg bb.jpg a.jpg "));
    arrangeImages(list, {list.imageAtIndex(1)}, 0);
    ASSERT_TRUE(show("bb.jpg c.jpg a.jpg "));
    EXPECT_EQ(undo.undoText(), "Arrange");
    undo.undoManager().undo();
    EXPECT_TRUE(show("c.jpg bb.jpg a.jpg "));
    sorting.setSortOrder({SortKey::Manual});
    EXPECT_TRUE(show("c.jpg a.jpg bb.jpg "));
}

TEST_F(ImageSortingTest, SortsByNameWhenASettingIsUnknown)
{
    Setting<int>("SelectedSortType").set(12);
    Setting<int>("SelectedSortOrdering").set(102);
    EXPECT_EQ(sorting.sortOrder(), SortOrder());
}

TEST_F(ImageSortingTest, TicksNoKeyWhileAListIsSortedByAnotherColumn)
{
    CommandTarget commands;
    sorting.addCommands(commands);
    list.setSortOrder({SortKey::ISO, false});
    EXPECT_TRUE(waitFor([&] { return !commands.command("sortByName")->checked(); }));
    EXPECT_TRUE(commands.command("sortDescending")->checked());
    EXPECT_EQ(other.sortOrder(), SortOrder());

    commands.command("sortByName")->run();
    EXPECT_TRUE(commands.command("sortByName")->checked());
    EXPECT_TRUE(waitFor([&] { return names(list) == "c.jpg bb.jpg a.jpg "; }));
}

TEST_F(ImageSortingTest, ShufflesAgainButDoesNothingElseTwice)
{
    CommandTarget commands;
    sorting.addCommands(commands);
    int changes = 0;
    QObject::connect(&sorting, &ImageSorting::changed, &list, [&] { ++changes; });
    for (const char *command : {"sortByName", "sortRandomly", "sortAscending", "sortRandomly"})
        commands.command(command)->run();
    EXPECT_EQ(changes, 2);
}
