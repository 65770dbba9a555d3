// Makes thumbnails of 400 pixels of all pictures given, as the browser does, and prints the seconds that
// took. The first argument is the thumbnail database.

#include "ImageIOInitialize.h"
#include "ProgramUpToFolders.h"
#include "ThumbnailManager.h"
#include "systemImages.h"

#include <iostream>

#include <QElapsedTimer>
#include <QGuiApplication>

int main(int argc, char **argv)
{
    QGuiApplication application(argc, argv);
    KXImageIO::ImageIOInitialize();
    installSystemImages();
    const ProgramUpToFolders program;
    ThumbnailManager thumbnails(argv[1]);

    ImageList wanted;
    for (int i = 2; i < argc; ++i)
        wanted.append(IVImage::imageWithPath(argv[i]));
    QObject::connect(&thumbnails, &ThumbnailManager::failed, [] { QCoreApplication::exit(1); });
    QObject::connect(&thumbnails, &ThumbnailManager::busyChanged, [](bool busy) {
        if (!busy)
            QCoreApplication::exit();
    });
    QElapsedTimer timer;
    timer.start();
    QMetaObject::invokeMethod(
        &application,
        [&] {
            thumbnails.setWanted(&application, wanted, {400, 400});
        },
        Qt::QueuedConnection);
    const int result = application.exec();
    std::cout << 1e-9 * double(timer.nsecsElapsed()) << '\n';
    return result;
}
