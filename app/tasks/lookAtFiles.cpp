#include "lookAtFiles.h"

#include <algorithm>
#include <mutex>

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

void findLink(const fs::path &path)
{
    std::error_code gone;
    if (const fs::path real = fs::canonical(path, gone); !gone)
        LinkedFolders::found(path, real);
}

void lookAt(const std::vector<fs::path> &files, Answers &answers)
{
    for (const fs::path &file : files) {
        std::error_code gone;
        if (fs::is_symlink(file, gone))
            findLink(file);
        if (const auto mark = FileMark::read(file)) {
            std::lock_guard lock(answers.mutex);
            answers.files.emplace(file, *mark);
        }
    }
}

} // namespace

std::map<fs::path, KnownFile> lookAtFiles(const std::vector<fs::path> &files)
{
    const auto answers = std::make_shared<Answers>();
    DiskQueues disks(patience, RAOperationQueue::numberOfCPUs()); // there may be thousands of files
    const auto ask = [&](auto question) {
        disks.addOperation(0, [=](const std::stop_token &) { question(); });
    };
    std::map<fs::path, std::vector<fs::path>> folders;
    for (const fs::path &file : files)
        folders[file.parent_path()].push_back(file);
    for (const auto &[folder, inFolder] : folders) {
        ask([folder] { findLink(folder); });
        for (size_t first = 0; first < inFolder.size(); first += filesAtOnce) {
            const size_t end = std::min(first + filesAtOnce, inFolder.size());
            ask([=, some = std::vector(&inFolder[first], &inFolder[0] + end)] { lookAt(some, *answers); });
        }
    }
    disks.queueOf(0).waitUntilDone(patience);
    std::lock_guard lock(answers->mutex);
    return std::move(answers->files);
}
