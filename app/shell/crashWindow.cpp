#include "crashWindow.h"

#include "alert.h"
#include "text.h"

namespace {

int show(const QString &advice, const QStringList &buttons)
{
    return alert(nullptr, text("Vosk quit unexpectedly the last time."), advice, buttons);
}

} // namespace

void crashWindow::tellOfFile(const std::filesystem::path &file)
{
    show(
        text("It was reading “%1” in the folder “%2”. That file counts as damaged until it changes.",
            {QString::fromStdString(file.filename()), QString::fromStdString(file.parent_path().filename())}),
        {text("Continue")});
}

void crashWindow::tell()
{
    show(text("If that happens again, the picture or folder you open may be the cause."), {text("Continue")});
}

bool crashWindow::mayReopenFolders()
{
    return show(text("A picture in the folders that were open may be the cause. If it happens again, start "
                     "without them."),
               {text("Reopen Folders"), text("Start Without Folders")})
        == 0;
}
