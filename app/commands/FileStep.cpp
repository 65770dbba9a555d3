#include "FileStep.h"

#include <QApplication>

#include "VolumeTable.h"
#include "alert.h"
#include "text.h"

bool FileStep::mayUndo() const
{
    for (const std::filesystem::path &file : files()) {
        const auto disk = VolumeTable::shared().absentVolumeOf(file);
        if (!disk)
            continue;
        const Alert question{.message = ::text("“%1” isn't connected.", {disk->name}),
            .information = ::text("Connect it and undo again, or leave the files there as they are."),
            .buttons = {::text("Cancel"), ::text("Undo Without It")},
            .escapeButton = 0};
        return runAlert(QApplication::activeWindow(), question).button == 1;
    }
    return true;
}
