#include "BrowserOutlineView.h"

#include "ProgramUpToCommands.h"
#include "SidebarMenu.h"
#include "fileUrls.h"
#include "support.h"

#include <QDropEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QTest>

namespace fs = std::filesystem;
using testing::ElementsAre;

namespace {

// A sidebar with one place more than all users have.
class BrowserOutlineViewTest : public TestWithFolder, protected ProgramUpToCommands {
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
        view->resize(240, 600);
        view->show();
        QObject::connect(
            view.get(), &BrowserOutlineView::directoriesSelected, view.get(), [this] { ++choices; });
    }

    // Invalid until the row is known.
    QModelIndex knownRow(const fs::path &path) const
    {
        const QModelIndex index = view->sidebarModel().indexTowards(path);
        return index.isValid() && view->sidebarModel().directory(index)->path() == path ? index
                                                                                        : QModelIndex();
    }

    QModelIndex row(const fs::path &path) const
    {
        EXPECT_TRUE(waitFor([&] { return knownRow(path).isValid(); })) << path;
        return knownRow(path);
    }

    bool becomesOpen(const fs::path &path) const
    {
        return waitFor([&] { return view->isExpanded(knownRow(path)); });
    }

    bool becomesSelected(const fs::path &path) const
    {
        return waitFor([&] {
            const auto selected = view->selectedDirectories();
            return selected.size() == 1 && selected[0]->path() == path;
        });
    }

    void select(const fs::path &path) const
    {
        view->selectDirectories({view->sidebarModel().root().directoryAtPath(path)});
        EXPECT_TRUE(becomesSelected(path));
    }

    QPoint middleOf(const QModelIndex &row) const { return view->visualRect(row).center(); }

    std::unique_ptr<QMimeData> dataOfRow(const fs::path &path) const
    {
        return std::unique_ptr<QMimeData>(view->sidebarModel().mimeData({row(path)}));
    }

    // Answers what the drag's owner learns.
    Qt::DropAction drop(const QMimeData &data, QPoint at, Qt::KeyboardModifiers held = {},
        Qt::DropActions offered = Qt::CopyAction | Qt::MoveAction) const
    {
        QDragEnterEvent enter(at, offered, &data, Qt::LeftButton, held);
        QApplication::sendEvent(view->viewport(), &enter);
        QDropEvent drop(at, offered, &data, Qt::LeftButton, held);
        QApplication::sendEvent(view->viewport(), &drop);
        return drop.isAccepted() ? drop.dropAction() : Qt::IgnoreAction;
    }

    SidebarMenu *openMenu(const QModelIndex &row) const
    {
        delete view->findChild<SidebarMenu *>();
        const QPoint at = middleOf(row);
        QTest::mouseClick(view->viewport(), Qt::RightButton, {}, at);
        QContextMenuEvent event(QContextMenuEvent::Mouse, at, view->viewport()->mapToGlobal(at));
        QApplication::sendEvent(view->viewport(), &event);
        return view->findChild<SidebarMenu *>();
    }

    // False when the menu doesn't offer it.
    bool choose(const QModelIndex &row, const QString &title) const
    {
        SidebarMenu *menu = openMenu(row);
        if (!menu)
            return false;
        menu->hide();
        const QList<QAction *> entries = menu->actions();
        const auto entry = std::ranges::find(entries, title, &QAction::text);
        if (entry == entries.end() || !(*entry)->isEnabled())
            return false;
        (*entry)->trigger();
        return true;
    }

    std::unique_ptr<BrowserOutlineView> view;
    int choices = 0; // how often the window was told
};

} // namespace

TEST_F(BrowserOutlineViewTest, OpensTheSameRowsAgain)
{
    view->expand(row(folder.path()));
    view->expand(row(folder / "trips"));
    const QString place = QString::fromStdString(folder.path());
    const QString numbers = "1," + QString::number(row(folder.path()).row() + 1);
    const QStringList kept{
        "0:/Volumes", "1:/Places", numbers + ':' + place, numbers + ",:" + place + "/trips"};
    EXPECT_EQ(browserPrefs.expandedNodeIdentifiers(), kept);

    show();
    EXPECT_TRUE(becomesOpen(folder.path()));
    EXPECT_TRUE(becomesOpen(folder / "trips"));
    EXPECT_FALSE(view->isExpanded(row(folder / "work")));

    // Also when that is none at all. The way to the first folder opens without being kept, later ones are.
    view->collapse(view->model()->index(0, 0));
    view->collapse(view->model()->index(1, 0));
    show();
    EXPECT_FALSE(view->isExpanded(view->model()->index(0, 0)));
    select(folder / "work");
    EXPECT_TRUE(browserPrefs.expandedNodeIdentifiers().isEmpty());
    select(folder / "trips/far");
    EXPECT_EQ(browserPrefs.expandedNodeIdentifiers().size(), 3);
}

TEST_F(BrowserOutlineViewTest, KeepsSelectionAndOpenRowsWhileTheDiskChanges)
{
    const auto names = [&] {
        const QModelIndex place = knownRow(folder.path());
        QStringList names;
        for (int number = 0; number < view->model()->rowCount(place); ++number)
            names.append(view->model()->index(number, 0, place).data().toString());
        return names.join(' ');
    };
    select(folder / "trips/far");
    run("mkdir a b u v z; mv trips x");
    EXPECT_TRUE(waitFor([&] { return names() == "a b u v work x z"; })) << names().toStdString();
    EXPECT_TRUE(becomesSelected(folder / "x/far"));
    EXPECT_TRUE(view->isExpanded(row(folder / "x")));
    run("rmdir a b v z; mkdir y");
    EXPECT_TRUE(waitFor([&] { return names() == "u work x y"; })) << names().toStdString();

    fs::rename(folder / "x/far", folder / "work/far");
    KXFSRef::moved(folder / "x/far", folder / "work/far");
    EXPECT_TRUE(waitFor([&] { return view->selectionModel()->isSelected(knownRow(folder / "work/far")); }));
    run("rm -r work");
    EXPECT_TRUE(waitFor([&] { return view->selectedDirectories().isEmpty(); }));
    EXPECT_EQ(choices, 0);
}

// Like a disk that is taken out, and leaves its mount folder.
TEST_F(BrowserOutlineViewTest, TakesNoOtherRoadToAFolderWhoseEntryGoes)
{
    const fs::path trips = folder / "trips";
    browserPrefs.userPlaces.set({folder.path(), trips});
    ASSERT_TRUE(waitFor([&] { return knownRow(trips).parent() == view->sidebarModel().placesHeading(); }));
    select(trips / "far");
    const QStringList open = browserPrefs.expandedNodeIdentifiers();
    browserPrefs.userPlaces.set({folder.path()});
    ASSERT_TRUE(waitFor([&] { return view->selectedDirectories().isEmpty(); }));
    QTest::qWait(100); // what a row that goes may lead to has begun by then
    EXPECT_FALSE(view->isExpanded(knownRow(folder.path())));
    EXPECT_EQ(browserPrefs.expandedNodeIdentifiers(), open);

    browserPrefs.userPlaces.set({folder.path(), trips});
    EXPECT_TRUE(becomesSelected(trips / "far"));
    EXPECT_EQ(choices, 0);
}

TEST_F(BrowserOutlineViewTest, SelectsAFolderThatIsMadeAgainAfterTheOneAbove)
{
    select(folder / "trips/far");
    run("rm -r trips");
    ASSERT_TRUE(waitFor([&] { return view->selectedDirectories().isEmpty(); }));
    run("mkdir trips");
    ASSERT_TRUE(waitFor([&] {
        const QModelIndex trips = knownRow(folder / "trips");
        return trips.isValid() && view->sidebarModel().directory(trips)->hasDirectoryList();
    }));
    run("mkdir trips/far");
    EXPECT_TRUE(becomesSelected(folder / "trips/far"));
    EXPECT_EQ(choices, 0);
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
    QTest::keyClicks(field, "ne");
    const auto listing = far->listing();
    ASSERT_TRUE(waitFor([&] { return far->hasDirectoryList(); }));
    QTest::keyClicks(field, "ar");
    QTest::keyClick(field, Qt::Key_Return);
    EXPECT_TRUE(waitFor([&] { return !name.isEmpty(); }));
    EXPECT_EQ(renamed, folder / "trips/far");
    EXPECT_EQ(name, "near");
}

TEST_F(BrowserOutlineViewTest, TakesSomeKeysAndHandsOnTheOthers)
{
    QWidget window;
    QLineEdit thumbnails(&window);
    BrowserOutlineView *sidebar = view.get();
    sidebar->setParent(&window);
    window.show();
    QObject::connect(sidebar, &BrowserOutlineView::left, &window, [&] { thumbnails.setFocus(); });
    const auto staysAfter = [&](int key, Qt::KeyboardModifiers held = {}) {
        sidebar->setFocus();
        QTest::keyClick(sidebar, Qt::Key(key), held);
        return window.focusWidget() == sidebar;
    };
    select(folder / "trips");
    const QPersistentModelIndex trips = row(folder / "trips");
    for (const auto &[key, opens] : {std::pair(Qt::Key_Period, true), {Qt::Key_Comma, false},
             {Qt::Key_Right, true}, {Qt::Key_Left, false}, {Qt::Key_Left, false}, {Qt::Key_Control, false}}) {
        EXPECT_TRUE(staysAfter(key));
        EXPECT_EQ(view->isExpanded(trips), opens) << key;
    }
    EXPECT_EQ(choices, 0);

    EXPECT_FALSE(staysAfter(Qt::Key_A));
    EXPECT_EQ(thumbnails.text(), "a");
    thumbnails.setText("one two");
    thumbnails.setCursorPosition(0);
    EXPECT_FALSE(staysAfter(Qt::Key_Right, Qt::ControlModifier));
    EXPECT_EQ(thumbnails.cursorPosition(), 1); // a plain arrow
    EXPECT_FALSE(view->isExpanded(trips));

    // Over the heading and back.
    const fs::path home = getenv("HOME");
    select(home);
    row("/");
    EXPECT_TRUE(staysAfter(Qt::Key_Up));
    EXPECT_EQ(view->currentIndex().parent().row(), 0);
    EXPECT_TRUE(staysAfter(Qt::Key_Down));
    EXPECT_TRUE(becomesSelected(home));
    EXPECT_EQ(choices, 2);
    view.reset();
}

TEST_F(BrowserOutlineViewTest, KeepsTheSelectionAtClicksBesideFolders)
{
    select(folder / "work");
    QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, middleOf(view->sidebarModel().placesHeading()));
    QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, QPoint(100, 590));
    EXPECT_TRUE(openMenu(row(folder / "trips")));
    EXPECT_TRUE(becomesSelected(folder / "work"));
    EXPECT_EQ(choices, 0);
}

TEST_F(BrowserOutlineViewTest, MakesRoomForALargerFont)
{
    select(folder / "work");
    const int before = view->visualRect(row(folder / "work")).height();
    QFont font = fontsAndColorsPrefs.sidebarFont();
    font.setPointSize(30);
    fontsAndColorsPrefs.sidebarFont.set(font);
    EXPECT_TRUE(waitFor([&] { return view->visualRect(row(folder / "work")).height() > before + 10; }));
}

TEST_F(BrowserOutlineViewTest, TakesFilesIntoFolders)
{
    std::vector<std::tuple<fs::path, fs::path, Qt::DropAction>> dropped;
    view->sidebarModel().dropFiles = [&](const auto &files, const fs::path &to, Qt::DropAction action) {
        dropped.emplace_back(files.front(), to, action);
    };
    select(folder / "trips/far"); // from here on no row moves
    const QPoint work = middleOf(row(folder / "work"));
    const auto file = [](const fs::path &path) { return std::unique_ptr<QMimeData>(dataOfFiles({path})); };
    const auto photo = file(folder / "a.jpg");

    EXPECT_EQ(drop(*photo, middleOf(view->sidebarModel().placesHeading())), Qt::IgnoreAction);
    EXPECT_EQ(drop(*photo, middleOf(row(folder.path()))), Qt::IgnoreAction); // where it is
    EXPECT_EQ(drop(*dataOfRow(folder / "trips"), middleOf(row(folder / "trips/far"))), Qt::IgnoreAction);
    EXPECT_EQ(drop(QMimeData(), work), Qt::IgnoreAction);

    EXPECT_EQ(drop(*photo, work), Qt::MoveAction);
    EXPECT_EQ(drop(*photo, work, Qt::ControlModifier), Qt::CopyAction);
    EXPECT_EQ(drop(*photo, work, {}, Qt::CopyAction), Qt::CopyAction);
    EXPECT_EQ(drop(*file("/proc/version"), work), Qt::CopyAction); // from another volume
    EXPECT_EQ(drop(*dataOfRow(folder / "trips"), work), Qt::MoveAction);
    ASSERT_TRUE(waitFor([&] { return dropped.size() == 5; }));
    EXPECT_THAT(dropped, testing::Contains(std::tuple(folder / "trips", folder / "work", Qt::MoveAction)));
    EXPECT_THAT(
        dropped, testing::Contains(std::tuple(folder / "a.jpg", folder / "work", Qt::CopyAction)).Times(2));
}

TEST_F(BrowserOutlineViewTest, TakesRowsAmongThePlaces)
{
    const fs::path home = getenv("HOME");
    select(folder / "work");
    row(home);
    const auto trips = dataOfRow(folder / "trips");
    const auto work = dataOfRow(folder / "work");
    EXPECT_EQ(drop(*work, view->visualRect(row(folder.path())).topLeft()), Qt::MoveAction);
    EXPECT_EQ(drop(*trips, middleOf(view->sidebarModel().placesHeading())), Qt::MoveAction);
    EXPECT_THAT(browserPrefs.userPlaces(),
        ElementsAre(home, home / "Pictures", folder / "work", folder.path(), folder / "trips"));

    ASSERT_TRUE(waitFor([&] { return root.standardDirectories()->directories().size() >= 4; }));
    drop(*trips, view->visualRect(row(home)).topLeft());
    EXPECT_THAT(browserPrefs.userPlaces(),
        ElementsAre(folder / "trips", home, home / "Pictures", folder / "work", folder.path()));
}

TEST_F(BrowserOutlineViewTest, ShowsAHeadingWhileItHasRows)
{
    struct Devices : IVSpecialDirectory {
        explicit Devices(IVDirectoryRoot &root)
            : IVSpecialDirectory(root, "/Devices", "Devices")
        {
        }
        void plugIn(const DirectoryList &rows) { setDirectories(rows); }
    };
    const auto devices = std::make_shared<Devices>(root);
    root.addHeading(devices);
    show();
    const QModelIndex heading = view->sidebarModel().index(0, 0);
    ASSERT_EQ(view->sidebarModel().directory(heading), devices);
    EXPECT_TRUE(view->isRowHidden(0, {}));
    select(folder / "work");
    select(folder / "trips"); // the start is over
    const auto makeCamera = [this] {
        return std::make_shared<IVSpecialDirectory>(root, "/Devices/Camera", "Camera");
    };
    devices->plugIn({makeCamera()});
    EXPECT_FALSE(view->isRowHidden(0, {}));
    EXPECT_TRUE(view->isExpanded(heading));
    select("/Devices/Camera");
    devices->plugIn({});
    EXPECT_TRUE(view->isRowHidden(0, {}));

    // It has another row when it comes back, which the window has to show.
    const auto camera = makeCamera();
    choices = 0;
    devices->plugIn({camera});
    EXPECT_TRUE(waitFor([&] { return choices == 1; }));
    EXPECT_EQ(view->selectedDirectories(), SidebarModel::DirectoryList{camera});
}

TEST_F(BrowserOutlineViewTest, OffersInItsMenuWhatFitsTheRow)
{
    select(folder / "trips/far");
    EXPECT_FALSE(openMenu(view->sidebarModel().placesHeading()));
    for (const fs::path &fixed : {fs::path("/"), fs::path(getenv("HOME"))}) {
        for (const char *title : {"Rename", "Move to Trash", "Remove from Sidebar"})
            EXPECT_FALSE(choose(row(fixed), title)) << fixed << title;
    }

    EXPECT_TRUE(choose(row(folder / "work"), "Add to Sidebar"));
    ASSERT_TRUE(
        waitFor([&] { return knownRow(folder / "work").parent() == view->sidebarModel().placesHeading(); }));
    EXPECT_TRUE(choose(row(folder / "work"), "Remove from Sidebar"));
    EXPECT_EQ(browserPrefs.userPlaces().back(), folder.path());

    NextAlert question("Proceed");
    EXPECT_TRUE(choose(row(folder / "trips"), "Move to Trash"));
    EXPECT_TRUE(waitFor([&] { return !fs::exists(folder / "trips"); }));

    EXPECT_TRUE(choose(row(folder / "work"), "New Folder"));
    EXPECT_TRUE(becomesSelected(folder / "work/untitled folder"));
    EXPECT_TRUE(view->findChild<QLineEdit *>());
}

// Whatever waited for the disk would wait here for ever.
TEST_F(BrowserOutlineViewTest, GoesOnWhileADiskNeverAnswers)
{
    const MemoryCard card;
    if (!card.isMounted())
        GTEST_SKIP() << "no memory card can be mounted here";
    constexpr int count = 20; // more than there are readers
    for (int number = 0; number < count; ++number)
        fs::create_directory(card / std::to_string(number));
    bool isDone = false;
    view->sidebarModel().dropFiles = [&](const auto &, const auto &, Qt::DropAction) { isDone = true; };
    select(card / "0");
    card.setSilent(true);

    browserPrefs.addToUserPlaces(card / "never");
    root.scheduleRefresh();
    for (int number = 0; number < count; ++number)
        view->expand(row(card / std::to_string(number)));
    view->grab();
    EXPECT_TRUE(choose(row(card / "0"), "New Folder"));
    drop(*std::unique_ptr<QMimeData>(dataOfFiles({folder / "a.jpg"})), middleOf(row(card / "0")));
    select(folder / "trips/far");
    EXPECT_FALSE(isDone);

    card.setSilent(false);
    EXPECT_TRUE(waitFor([&] { return isDone; }));
}
