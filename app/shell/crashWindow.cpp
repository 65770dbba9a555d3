#include "crashWindow.h"

#include "alert.h"
#include "text.h"

namespace {

int show(const QString &advice, const QStringList &buttons)
{
    return alert(nullptr, text("Vosk quit unexpectedly the last time."), advice, buttons);
}

} // namespace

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
