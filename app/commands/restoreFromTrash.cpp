#include "restoreFromTrash.h"

#include <ranges>

#include "Notifier.h"
#include "failuresOf.h"
#include "waitInBackground.h"

void restoreFromTrash(const std::vector<FileTransfer::Trashed> &items)
{
    QString failures;
    waitInBackground([&] {
        FileTransfer transfer;
        failures = failuresOf(
            std::views::reverse(items), [](const auto &item) { return QString::fromStdString(item.name); },
            [&](const auto &item) { transfer.restore(item); });
    });
    if (!failures.isEmpty())
        Notifier::warn(text("Some files can't be brought back from the Trash."), failures);
}
