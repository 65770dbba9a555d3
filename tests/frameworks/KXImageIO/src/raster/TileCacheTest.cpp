#include "TileCache.h"

#include "Layer.h"
#include "RescaleFactory.h"

#include "support.h"

#include <thread>

#include <sys/resource.h>
#include <sys/stat.h>

using namespace KXImageIO;

namespace {

// Less memory than two tile rows of the picture below.
class SmallCache {
public:
    SmallCache() { TileCache::shared().setLimit(4 * 1024 * 1024); }
    ~SmallCache() { TileCache::shared().setLimit(TileCache::defaultLimit); }
};

constexpr KXSize size{2000, 1500};

std::vector<uint16_t> rowOf(int y)
{
    std::vector<uint16_t> row(size.width * 3);
    for (size_t i = 0; i < row.size(); ++i)
        row[i] = uint16_t(i * 7 + y * 31);
    return row;
}

std::shared_ptr<Layer> makeLayer()
{
    return std::make_shared<Layer>(size, LayerFormat{.type = BitmapType::UInt16});
}

void write(const std::shared_ptr<Layer> &layer)
{
    const auto writer = RescaleFactory::buildRescaleFilter(size, layer);
    for (int y = 0; y < size.height; ++y)
        writer->writeLine(rowOf(y));
}

bool rowIsRight(const Layer &layer, int y)
{
    std::vector<uint16_t> row(size.width * 3);
    layer.copyToPacked(row.data(), {0, y, size.width, 1}, row.size() * 2);
    return row == rowOf(y);
}

} // namespace

TEST(TileCacheTest, BringsBackSwappedTilesWhileOthersAreWritten)
{
    const SmallCache cache;
    const auto layer = makeLayer();
    std::atomic<int> wrong = 0;
    {
        std::vector<std::jthread> readers;
        for (int i = 0; i < 3; ++i) {
            readers.emplace_back([&, i] {
                for (int y = i; y < size.height; y += 50) {
                    while (layer->rowsWritten() <= y)
                        std::this_thread::yield();
                    wrong += !rowIsRight(*layer, y) + !rowIsRight(*layer, y / 2);
                }
            });
        }
        write(layer);
        write(makeLayer());
    }
    EXPECT_EQ(wrong, 0);
}

// The swap file is made once a process, so these run in one of their own, before all others.
TEST(TileCacheDeathTest, DeletesTheSwapFileAtExit)
{
    const TempFolder folder;
    const std::filesystem::path path = folder / "swapfile";
    writeFile(path, "left behind");
    const auto useIt = [&] {
        ImageIOSetSwapFilePath(path);
        const SmallCache cache;
        const auto layer = makeLayer();
        write(layer);
        struct stat status;
        const bool isPrivate = stat(path.c_str(), &status) == 0 && (status.st_mode & 0777) == 0600;
        std::exit(isPrivate && status.st_size > 4 * 1024 * 1024 && rowIsRight(*layer, 3) ? 0 : 1);
    };
    EXPECT_EXIT(useIt(), testing::ExitedWithCode(0), "");
    EXPECT_FALSE(std::filesystem::exists(path));
}

TEST(TileCacheDeathTest, KeepsTilesInMemoryWhenTheSwapFileIsFull)
{
    const auto fillIt = [] {
        const rlimit limit{3 * 1024 * 1024, 3 * 1024 * 1024};
        setrlimit(RLIMIT_FSIZE, &limit);
        signal(SIGXFSZ, SIG_IGN);
        const SmallCache cache;
        const auto layer = makeLayer();
        write(layer);
        std::exit(rowIsRight(*layer, 0) && rowIsRight(*layer, 700) && rowIsRight(*layer, 1499) ? 0 : 1);
    };
    EXPECT_EXIT(fillIt(), testing::ExitedWithCode(0), "^Pictures stay in memory.*\n$");
}
