#include "disksAnswer.h"

#include <set>
#include <sys/vfs.h>

#include "DiskQueues.h"
#include "IVEditingObject.h"
#include "alert.h"
#include "text.h"

namespace fs = std::filesystem;

bool disksAnswer(const std::vector<fs::path> &files, QWidget *window)
{
    constexpr uint64_t anyDisk = 0;
    std::set<fs::path> folders;
    for (const fs::path &file : files)
        folders.insert(file.parent_path());
    DiskQueues questions(std::chrono::seconds(5));
    for (const fs::path &folder : folders) {
        questions.addOperation(anyDisk, [folder](const std::stop_token &) {
            struct statfs volume; // unlike a file's status, no cache has it
            statfs(folder.c_str(), &volume);
        });
    }
    if (questions.waitUntilDone(anyDisk))
        return true;
    alert(window, text("The operation couldn't be completed."), IVEditingObject::reasonOfSilence());
    return false;
}
