#include "restoreFromTrash.h"

#include <ranges>

#include "TransferTask.h"
#include "text.h"

void restoreFromTrash(const TrashedItems &items, const std::function<void(const TrashedItems &left)> &stopped)
{
    const auto left = std::make_shared<TrashedItems>(items);
    std::vector<TransferStep> steps;
    for (const FileTransfer::Trashed &item : std::views::reverse(items)) {
        steps.push_back({QString::fromStdString(item.name), item.group.item, [left](FileTransfer &transfer) {
                             const FileTransfer::Trashed next = std::move(left->back());
                             left->pop_back();
                             transfer.restore(next);
                         }});
    }
    transferInBackground(text("Some files can't be brought back from the Trash."), steps, [=] {
        if (!left->empty() && stopped)
            stopped(*left);
    });
}
