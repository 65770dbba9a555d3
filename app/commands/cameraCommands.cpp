#include "cameraCommands.h"

#include <QLocale>

#include "IVCamera.h"
#include "KXFileOperation.h"
#include "alert.h"
#include "text.h"

std::shared_ptr<IVCamera> cameraOf(const IVDirectory::DirectoryList &directories)
{
    return std::dynamic_pointer_cast<IVCamera>(directories.value(0));
}

// Nothing comes back from there, so Return doesn't do it.
void deleteFromCamera(IVCamera &camera, const ImageList &images, QWidget *window)
{
    const QString message = images.size() == 1
        ? text("Do you want to delete “%1” from the camera?", {images.last()->name()})
        : text("Do you want to delete %1 files from the camera?", {QLocale().toString(images.size())});
    const auto task = camera.taskToDelete(images);
    const QString delay = KXFileOperation::sharedFileOperation().whyToWait(*task);
    const AlertAnswer answer = runAlert(window,
        {.message = message,
            .information = (text("A camera has no Trash. This can't be undone.") + '\n' + delay).trimmed(),
            .buttons = {text("Cancel"), text("Delete")},
            .escapeButton = 0});
    if (answer.button == 1)
        KXFileOperation::sharedFileOperation().addFileOperation(task);
}
