// How soon a browser has listed and sorted a folder of 50,000 pictures, rated all and trashed them, and how
// long the main thread is held up by it.

#include "BrowserWindowController.h"
#include "wholeProgram.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <fstream>

#include <QApplication>
#include <QMenuBar>

namespace {

constexpr int count = 50'000;
using Clock = std::chrono::steady_clock;

double milliseconds(Clock::duration duration)
{
    return std::chrono::duration<double, std::milli>(duration).count();
}

void makeFolders(int, char **)
{
    const std::string picture = smallPicture();
    std::filesystem::create_directory(home() / "empty");
    std::filesystem::create_directory(home() / "full");
    for (int i = 0; i < count; ++i)
        std::ofstream(home() / "full" / ("IMG_" + std::to_string(i * 7919 % count) + ".jpg")) << picture;
}

double processorTime()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

// Knows how long the main thread was busy at a time, by the clock and without what others took of it.
class TimedApplication : public QApplication {
public:
    using QApplication::QApplication;

    bool notify(QObject *receiver, QEvent *event) override
    {
        const auto start = Clock::now();
        const double usedBefore = processorTime();
        const bool result = QApplication::notify(receiver, event);
        longest = std::max(longest, milliseconds(Clock::now() - start));
        longestWork = std::max(longestWork, processorTime() - usedBefore);
        return result;
    }

    static void forget() { longest = longestWork = 0; }

    static inline double longest = 0; // milliseconds
    static inline double longestWork = 0;
};

void runUntil(const auto &condition)
{
    while (!condition())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

// A window in one of its views. It tells the longest that it kept the user waiting.
class Browser {
public:
    Browser(benchmark::State &state, const char *view)
        : m_state(state)
    {
        m_window.show();
        runUntil([&] { return m_window.isActiveWindow(); });
        run(view);
        TimedApplication::forget();
    }
    ~Browser()
    {
        m_state.counters["longest wait in ms"] = TimedApplication::longest;
        m_state.counters["longest work in ms"] = TimedApplication::longestWork;
    }

    void asEvent(auto work) { QMetaObject::invokeMethod(&m_window, work, Qt::QueuedConnection); }
    IVObjectsController &list() const { return *m_window.imageController(); }

    void open(const char *name, int images)
    {
        asEvent([&] { m_window.selectDirectories({folder(name)}); });
        runUntil([&] { return list().numberOfVisibleImages() == images; });
    }

    void run(const QString &command)
    {
        asEvent([=] { ActionRouter::sharedRouter()->run(command); });
        QCoreApplication::processEvents();
    }

    void showMenus()
    {
        for (QAction *title : m_window.menuBar()->actions())
            asEvent([=] { Q_EMIT title->menu()->aboutToShow(); });
        QCoreApplication::processEvents();
    }

private:
    static std::shared_ptr<IVDirectory> folder(const char *name)
    {
        return IVDirectoryRoot::sharedRoot().directoryAtPath(home() / name);
    }

    benchmark::State &m_state;
    BrowserWindowController m_window{{folder("empty")}};
};

void listing(benchmark::State &state, const char *view)
{
    Browser browser(state, view);
    for (auto _ : state) {
        browser.open("full", count);
        browser.open("empty", 0);
    }
}

void sorting(benchmark::State &state, const char *view)
{
    Browser browser(state, view);
    browser.open("full", count);
    IVObjectsController &list = browser.list();
    bool isSorted = false;
    QObject::connect(&list, &IVObjectsController::orderChanged, &list, [&] { isSorted = true; });
    TimedApplication::forget();
    for (auto _ : state) {
        isSorted = false;
        browser.asEvent([&] { list.setSortOrder({SortKey::Name, !list.sortOrder().ascending}); });
        runUntil([&] { return isSorted; });
    }
}

// All images, with the inspector beside them, and a look into a menu.
void selecting(benchmark::State &state, const char *view)
{
    Browser browser(state, view);
    browser.open("full", count);
    browser.run("switchInspector");
    TimedApplication::forget();
    for (auto _ : state) {
        browser.run("selectAll");
        browser.showMenus();
        browser.run("deselectAll");
    }
    browser.run("switchInspector");
}

void rating(benchmark::State &state, const char *view)
{
    Browser browser(state, view);
    browser.open("full", count);
    FactsQueue &commands = IVUndoManager::sharedUndoManager().commands();
    browser.run("selectAll");
    TimedApplication::forget();
    int rating = 0;
    for (auto _ : state) {
        rating = rating % 5 + 1;
        for (const QString &command :
            {"setRating" + QString::number(rating), QString("undo"), QString("redo")}) {
            browser.run(command);
            runUntil([&] { return !commands.isBusy(); });
        }
    }
    IVEditingManager::defaultEditingManager().saveChanges([] { QCoreApplication::processEvents(); });
}

void trashing(benchmark::State &state, const char *view)
{
    Setting<bool>("MoveToTrashAlertSuppress").set(true);
    Browser browser(state, view);
    browser.open("full", count);
    browser.run("selectAll");
    TimedApplication::forget();
    for (auto _ : state) {
        browser.run("moveToTrash");
        runUntil([&] { return browser.list().numberOfVisibleImages() == 0; });
        runUntil([] { return KXFileOperation::shared().numberOfTasks() == 0; });
        browser.run("undo");
        runUntil([&] { return browser.list().numberOfVisibleImages() == count; });
    }
}

#define TIME(work, name, view)                                                                               \
    BENCHMARK_CAPTURE(work, name, view)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5)

TIME(listing, icons, "selectIconView");
TIME(listing, list, "selectListView");
TIME(sorting, icons, "selectIconView");
TIME(sorting, list, "selectListView");
TIME(selecting, icons, "selectIconView");
TIME(selecting, list, "selectListView");
TIME(rating, icons, "selectIconView");
TIME(trashing, icons, "selectIconView")->Iterations(1);

} // namespace

int main(int argc, char **argv)
{
    timeProgram<TimedApplication>(argc, argv, makeFolders);
}
