#include "AppInstance.h"
#include "CrashReporter.h"
#include "ImageIOInitialize.h"
#include "Program.h"
#include "Termination.h"
#include "VoskApplication.h"
#include "commandLine.h"
#include "crashWindow.h"
#include "onMainThread.h"
#include "opening.h"
#include "systemImages.h"
#include "text.h"

#include <iostream>

namespace {

void openFirstWindow(
    const VoskApplication &application, const AppInstance::Message &message, const CrashReporter &crashes)
{
    const bool didCrash = crashes.didLastRunCrash();
    bool mayOpenFolders = true;
    if (!crashes.fatalFile().empty())
        crashWindow::tellOfFile(crashes.fatalFile());
    else if (didCrash && message.paths.empty())
        mayOpenFolders = crashWindow::mayReopenFolders();
    else if (didCrash)
        crashWindow::tell();

    if (application.isTerminating())
        return;
    if (mayOpenFolders)
        opening::receive(message);
    else
        opening::newEmptyBrowser();
}

} // namespace

int main(int argc, char **argv)
{
    VoskApplication application(argc, argv);
    const auto message = messageOfCommandLine(std::span(argv, argc).subspan(1));
    if (!message) {
        std::cerr << text("Error: couldn't open file.").toStdString() << '\n';
        return EXIT_FAILURE;
    }
    AppInstance instance;
    if (instance.handOver(*message))
        return EXIT_SUCCESS;

    const CrashReporter crashReporter(programFolders::cache() / "crashed");
    // Outlives the last save: the end of a session sends several signals.
    const Termination termination([&] { application.terminate(); });
    KXImageIO::ImageIOInitialize();
    installSystemImages();
    Program program;
    application.mayQuit = [&program] { return program.mayDropUnsavedEdits(); };
    openFirstWindow(application, *message, crashReporter);
    instance.setReceiver(opening::receive);
    const int status = application.isTerminating() ? EXIT_SUCCESS : QApplication::exec();
    application.mayQuit = nullptr;
    instance.stopListening();
    stopWaitingForMainThread();
    return status;
}
