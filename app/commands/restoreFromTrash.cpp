#include "restoreFromTrash.h"

#include <ranges>
#include <utility>

#include "TransferTask.h"
#include "text.h"

void restoreFromTrash(TrashedItems items, const std::function<void(const TrashedItems &left)> &stopped)
{
    const auto left = std::make_shared<TrashedItems>(std::move(items));
    std::vector<TransferStep> steps;
    for (const FileTransfer::Trashed &item : std::views::reverse(*left)) {
        steps.push_back({QString::fromStdString(item.name), item.group.item, [left](FileTransfer &transfer) {
                             const FileTransfer::Trashed next = std::move(left->back());
                             left->pop_back();
                             transfer.restore(next);
                         }});
    }
    transferInBackground(text("Some files can't be brought back from the Trash."), std::move(steps), [=] {
        if (!left->empty())
            stopped(*left);
    });
}
