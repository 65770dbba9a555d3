#include "AppInstance.h"
#include "ImageIOInitialize.h"
#include "Program.h"
#include "Termination.h"
#include "onMainThread.h"
#include "opening.h"
#include "systemImages.h"

#include <QApplication>

namespace {

// Another program's working folder is another.
AppInstance::Arguments absolutePaths(int count, char **arguments)
{
    AppInstance::Arguments paths;
    for (int i = 1; i < count; ++i)
        paths.push_back((std::filesystem::current_path() / arguments[i]).lexically_normal());
    return paths;
}

} // namespace

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    application.setDesktopFileName("org.vosk.vosk");
    application.setApplicationDisplayName("Vosk");
    const AppInstance::Arguments paths = absolutePaths(argc, argv);
    AppInstance instance;
    if (instance.handOver(paths))
        return 0;

    KXImageIO::ImageIOInitialize();
    installSystemImages();
    Program program;
    const Termination termination(QApplication::quit);
    instance.listen(opening::openAll);
    opening::openAll(paths);
    const int status = QApplication::exec();
    stopWaitingForMainThread();
    return status;
}
