#include "disksAnswer.h"

#include <set>
#include <sys/vfs.h>

#include "DiskQueues.h"
#include "IVEditingObject.h"
#include "alert.h"
#include "text.h"

namespace fs = std::filesystem;

void askDisks(DiskQueues &questions, const std::vector<fs::path> &files)
{
    std::set<fs::path> folders;
    for (const fs::path &file : files)
        folders.insert(file.parent_path());
    for (const fs::path &folder : folders) {
        questions.addOperation(allDisks, [folder](const std::stop_token &) {
            struct statfs volume; // unlike a file's status, no cache has it
            statfs(folder.c_str(), &volume);
        });
    }
}

bool disksAnswer(const std::vector<fs::path> &files, QWidget *window)
{
    DiskQueues questions;
    askDisks(questions, files);
    if (questions.waitUntilDone(allDisks))
        return true;
    alert(window, text("The operation couldn't be completed."), IVEditingObject::reasonOfSilence());
    return false;
}
