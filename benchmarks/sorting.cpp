// What lists of 10,000 and 200,000 pictures cost, in processor time for each picture: sorted by date at the
// first visit to their folder, at the next one, and by what is known then. At the end, the memory that is
// left in use, before and after the folder was closed. An argument gives another number than 200,000.

#include "IVObjectsController.h"
#include "wholeProgram.h"

#include <chrono>
#include <fstream>
#include <thread>

#include <QApplication>
#include <QElapsedTimer>

namespace {

constexpr int fewPictures = 10'000;
int manyPictures = 200'000;

// A picture's first bytes, with the Exif date and rating.
std::string exifOf(int number)
{
    // Dates 7919 seconds apart that start over within 100,000,000 seconds: number 12,628 gives
    // 100,001,132, so 1132, which is 00:18:52 on the first day. In the large folder the order by
    // date thus differs from that by number. The LL keeps the product from overflowing an int
    // beyond some 271,000 pictures.
    const QDateTime date = QDateTime(QDate(2001, 1, 1), QTime(0, 0)).addSecs(number * 7919LL % 100'000'000);
    const std::string text = date.toString("yyyy:MM:dd HH:mm:ss").toStdString();
    // 0 to 5 in turn, so picture 8 gets 2 and each rating is shared by a sixth of the pictures.
    const char rating = char(number % 6);
    // The lengths are given because the strings contain zero bytes, at which they would otherwise
    // end. The parts before the text make 10 + 12 + 8 + 1 + 7 = 38 bytes.
    const std::string tiff = std::string("II*\0\x08\0\0\0\x02\0", 10)
        + std::string("\x32\x01\x02\0\x14\0\0\0\x26\0\0\0", 12) + std::string("\x46\x47\x03\0\x01\0\0\0", 8)
        + rating + std::string(7, '\0') + text + '\0';
    const std::string block = std::string("Exif\0\0", 6) + tiff;
    // A JPEG segment's length includes its own two bytes: 6 + 38 + 20 + 2 = 66 here. Only the low
    // byte is computed, so the block may not grow beyond 253 bytes.
    return std::string("\xff\xe1\0", 3) + char(block.size() + 2) + block;
}

void makeFolders(int argc, char **argv)
{
    if (argc > 1)
        manyPictures = atoi(argv[1]);
    const std::string picture = smallPicture();
    for (const int count : {fewPictures, manyPictures}) {
        const std::filesystem::path folder = home() / std::to_string(count);
        std::filesystem::create_directory(folder);
        for (int i = 0; i < count; ++i) {
            // The segment goes right behind the two bytes that start a JPEG file, ahead of all
            // others.
            std::ofstream(folder / ("IMG_" + std::to_string(i) + ".jpg"))
                << picture.substr(0, 2) << exifOf(i) << picture.substr(2);
        }
    }
    // Facts of younger files aren't kept.
    std::this_thread::sleep_for(std::chrono::seconds(4));
}

void runUntil(const auto &condition)
{
    while (!condition())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

void tellCostOfEach(benchmark::State &state, int count)
{
    state.counters["each"] = benchmark::Counter(
        count, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

// The benchmarks are registered before main reads the argument, so they carry 0 or 1 and the
// number is looked up when they run.
int numberOf(const benchmark::State &state)
{
    return state.range(0) ? manyPictures : fewPictures;
}

// The order is set before the folder, so the list is sorted by date from the start. Done means
// that all pictures are there and nothing is under way; the count has to match the files exactly
// or the wait goes on.
void open(IVObjectsController &list, int count)
{
    list.setSortOrder({SortKey::ExifDate});
    list.setDirectories({IVDirectoryRoot::sharedRoot().directoryAtPath(home() / std::to_string(count))});
    runUntil([&] { return list.numberOfVisibleImages() == count && !list.isBusy(); });
}

void visiting(benchmark::State &state)
{
    const int count = numberOf(state);
    for (auto _ : state) {
        // A new list for each visit. Its destruction is within the measured time.
        IVObjectsController list;
        open(list, count);
    }
    tellCostOfEach(state, count);
}

void sorting(benchmark::State &state, SortKey key)
{
    const int count = numberOf(state);
    IVObjectsController list;
    open(list, count);
    // Opening and a first sort by the key happen before the loop, so what the key needs is known
    // by then. This one is descending.
    list.setSortOrder({key, false});
    runUntil([&] { return !list.isBusy(); });
    for (auto _ : state) {
        // The direction is turned each time, so the new order always differs from the present one:
        // ascending, descending, ascending in three iterations.
        list.setSortOrder({key, !list.sortOrder().ascending});
        runUntil([&] { return !list.isBusy(); });
    }
    tellCostOfEach(state, count);
}

void searching(benchmark::State &state)
{
    const int count = numberOf(state);
    IVObjectsController list;
    open(list, count);
    for (auto _ : state) {
        // Nothing matches, so all pictures have to be looked at. The way back to the full list is
        // part of the same iteration.
        list.setSearchEngine({SearchEngine::Metadata, "no such text"});
        runUntil([&] { return !list.isBusy(); });
        list.setSearchEngine({});
        runUntil([&] { return !list.isBusy(); });
    }
    tellCostOfEach(state, count);
}

// Keeps handling events for five seconds first, so that work put off until then can finish and
// free its memory.
double megabytesAtRest()
{
    QElapsedTimer rest;
    rest.start();
    while (!rest.hasExpired(5000))
        QCoreApplication::processEvents(QEventLoop::AllEvents, 100);
    size_t pages = 0;
    // The second number overwrites the first: it is the pages in memory, while the first counts
    // all address space. 50,000 pages make 204.8 MB.
    std::ifstream("/proc/self/statm") >> pages >> pages;
    return double(pages) * 4096 / 1e6;
}

void resting(benchmark::State &state)
{
    for (auto _ : state) {
        // Opened and closed three times beforehand, so that the number below isn't that of a first
        // opening.
        for (int i = 0; i < 3; ++i) {
            IVObjectsController list;
            open(list, manyPictures);
        }
        {
            // The block ends the list's life before the memory is measured again.
            IVObjectsController list;
            open(list, manyPictures);
            state.counters["MB"] = megabytesAtRest();
        }
        state.counters["MB when closed"] = megabytesAtRest();
    }
}

// The processor time of the whole process, so work in other threads counts too.
void withFewAndMany(benchmark::internal::Benchmark *benchmark)
{
    benchmark->ArgName("many")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
}

// The order of these lines matters: the first visit has to run with both folders before the next
// visit does.
BENCHMARK(visiting)->Name("first visit")->Apply(withFewAndMany)->Iterations(1);
BENCHMARK(visiting)->Name("next visit")->Apply(withFewAndMany)->Iterations(1);
BENCHMARK_CAPTURE(sorting, by date, SortKey::ExifDate)->Apply(withFewAndMany)->Iterations(3);
BENCHMARK_CAPTURE(sorting, by rating, SortKey::Rating)->Apply(withFewAndMany)->Iterations(3);
BENCHMARK_CAPTURE(sorting, by name, SortKey::Name)->Apply(withFewAndMany)->Iterations(3);
BENCHMARK(searching)->Name("searching metadata")->Apply(withFewAndMany)->Iterations(1);
BENCHMARK(resting)->Iterations(1);

} // namespace

int main(int argc, char **argv)
{
    timeProgram<QApplication>(argc, argv, makeFolders);
}
