#include "BrowserOutlineView.h"

#include "BrowserPrefs.h"
#include "FontsAndColorsPrefs.h"
#include "IVDirectoryRoot.h"
#include "IVEditingManager.h"
#include "ImageManager.h"
#include "VolumeTable.h"
#include "fileUrls.h"
#include "support.h"

#include <QLineEdit>
#include <QMimeData>
#include <QTest>

namespace fs = std::filesystem;
using testing::ElementsAre;

namespace {

// A sidebar with one place more than all users have.
class BrowserOutlineViewTest : public testing::Test {
protected:
    BrowserOutlineViewTest()
    {
        fs::create_directories(folder / "trips/far");
        fs::create_directories(folder / "work");
        browserPrefs.userPlaces.set({folder.path()});
        show();
    }

    void show()
    {
        view = std::make_unique<BrowserOutlineView>(root);
        view->show();
    }

    // Invalid until the row is known.
    QModelIndex row(const fs::path &path) const
    {
        const QModelIndex index = view->sidebarModel().indexTowards(path);
        return index.isValid() && view->sidebarModel().directory(index)->path() == path ? index
                                                                                        : QModelIndex();
    }

    bool becomesOpen(const fs::path &path) const
    {
        return waitFor([&] { return row(path).isValid() && view->isExpanded(row(path)); });
    }

    TempFolder folder;
    Settings settings{""};
    BrowserPrefs browserPrefs;
    FontsAndColorsPrefs theme;
    IVEditingManager edits;
    ImageManager images;
    VolumeTable volumes;
    IVDirectoryRoot root;
    std::unique_ptr<BrowserOutlineView> view;
};

} // namespace

TEST_F(BrowserOutlineViewTest, OpensTheSameRowsAgain)
{
    view->expand(row(folder.path()));
    ASSERT_TRUE(waitFor([&] { return row(folder / "trips").isValid(); }));
    view->expand(row(folder / "trips"));
    show();
    EXPECT_TRUE(becomesOpen(folder.path()));
    EXPECT_TRUE(becomesOpen(folder / "trips"));
    EXPECT_FALSE(view->isExpanded(row(folder / "work")));
}

TEST_F(BrowserOutlineViewTest, ShowsAFolderAndTakesItsNewName)
{
    fs::path renamed;
    QString name;
    view->sidebarModel().rename = [&](const fs::path &path, const QString &newName) {
        renamed = path;
        name = newName;
        return true;
    };
    const auto far = root.directoryAtPath(folder / "trips/far");
    view->editDirectory(far);
    view->selectDirectories({far});
    ASSERT_TRUE(waitFor([&] { return view->findChild<QLineEdit *>(); }));
    EXPECT_THAT(view->selectedDirectories(), ElementsAre(far));
    auto *field = view->findChild<QLineEdit *>();
    EXPECT_EQ(field->geometry().right(), view->visualRect(row(far->path())).right());
    QTest::keyClicks(field, "near");
    QTest::keyClick(field, Qt::Key_Return);
    EXPECT_TRUE(waitFor([&] { return !name.isEmpty(); }));
    EXPECT_EQ(renamed, folder / "trips/far");
    EXPECT_EQ(name, "near");
}

TEST_F(BrowserOutlineViewTest, TakesFoldersAsPlacesAndFilesIntoFolders)
{
    std::vector<fs::path> dropped;
    fs::path target;
    SidebarModel &model = view->sidebarModel();
    model.dropFiles = [&](const std::vector<fs::path> &files, const fs::path &to, Qt::DropAction) {
        dropped = files;
        target = to;
    };
    const QModelIndex place = row(folder.path());
    const auto drop = [&](const fs::path &path, int at, const QModelIndex &parent) {
        const std::unique_ptr<QMimeData> data(dataOfFiles({path}));
        const bool isTaken = model.canDropMimeData(data.get(), Qt::MoveAction, at, 0, parent);
        if (isTaken)
            model.dropMimeData(data.get(), Qt::MoveAction, at, 0, parent);
        return isTaken;
    };
    writeFile(folder / "a.jpg", "");
    EXPECT_FALSE(drop(folder / "a.jpg", place.row(), place.parent()));
    EXPECT_FALSE(drop(folder.path(), -1, place)); // into itself
    EXPECT_TRUE(drop(folder / "a.jpg", -1, place));
    EXPECT_THAT(dropped, ElementsAre(folder / "a.jpg"));
    EXPECT_EQ(target, folder.path());

    EXPECT_TRUE(drop(folder / "work", place.row(), place.parent()));
    const std::vector<fs::path> places = browserPrefs.userPlaces();
    const auto work = std::ranges::find(places, folder / "work");
    ASSERT_NE(work, places.end());
    EXPECT_EQ(*(work + 1), folder.path());
}
