#include "restoreFromTrash.h"

#include <ranges>

#include "TransferTask.h"
#include "text.h"

void restoreFromTrash(const std::vector<FileTransfer::Trashed> &items)
{
    std::vector<TransferStep> steps;
    for (const FileTransfer::Trashed &item : std::views::reverse(items))
        steps.push_back({QString::fromStdString(item.name), item.group.item,
            [item](FileTransfer &transfer) { transfer.restore(item); }});
    transferInBackground(text("Some files can't be brought back from the Trash."), steps);
}
