#include "lookAtFiles.h"

#include <mutex>
#include <span>
#include <string_view>
#include <utility>

#include "DiskQueues.h"
#include "LinkedFolders.h"

namespace fs = std::filesystem;

namespace {

constexpr std::chrono::milliseconds patience{500};
constexpr size_t filesAtOnce = 100;

struct Answers {
    std::mutex mutex;
    std::map<fs::path, KnownFile> files;
};

std::string_view folderOf(const fs::path &file)
{
    const std::string_view path = file.native();
    return path.substr(0, path.rfind('/') + 1);
}

void findLink(const fs::path &path)
{
    std::error_code gone;
    if (const fs::path real = fs::canonical(path, gone); !gone)
        LinkedFolders::found(path, real);
}

// Files of one folder.
void lookAt(std::span<const fs::path> files, Answers &answers)
{
    findLink(files.front().parent_path());
    for (const fs::path &file : files) {
        std::error_code gone;
        if (fs::is_symlink(file, gone))
            findLink(file);
        if (const auto mark = FileState::read(file)) {
            std::map<fs::path, KnownFile> known;
            known.emplace(file, *mark);
            std::lock_guard lock(answers.mutex);
            answers.files.merge(known);
        }
    }
}

} // namespace

std::map<fs::path, KnownFile> lookAtFiles(std::vector<fs::path> files)
{
    const auto answers = std::make_shared<Answers>();
    // Shared, since copying thousands of paths takes longer than looking at the files.
    const auto all = std::make_shared<const std::vector<fs::path>>(std::move(files));
    DiskQueues disks(patience, RAOperationQueue::numberOfCPUs());
    for (size_t first = 0, end = 0; first < all->size(); first = end) {
        const std::string_view folder = folderOf((*all)[first]);
        while (end < all->size() && end - first < filesAtOnce && folderOf((*all)[end]) == folder)
            ++end;
        disks.addOperation(0,
            [=](const std::stop_token &) { lookAt(std::span(*all).subspan(first, end - first), *answers); });
    }
    disks.queueOf(0).waitUntilDone(patience);
    std::lock_guard lock(answers->mutex);
    return std::move(answers->files);
}
