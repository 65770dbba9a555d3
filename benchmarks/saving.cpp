// benchmark-saving TYPE SIDE FOLDER FILE…: saves the files into the folder, on all processors. A side of 0
// keeps their size.

#include "DisplayPrefs.h"
#include "IVEditingManager.h"
#include "ImageIOInitialize.h"
#include "ImageManager.h"
#include "RAOperationQueue.h"
#include "saveImage.h"
#include "systemImages.h"

#include <atomic>
#include <iostream>
#include <string>

#include <QGuiApplication>

int main(int argc, char **argv)
{
    // Type, side, folder and at least one file. Wrong usage gives 2, a failed picture 1.
    if (argc < 5)
        return 2;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    KXImageIO::ImageIOInitialize();
    installSystemImages();
    Settings settings;
    const DisplayPrefs display;
    const IVEditingManager edits;
    const ImageManager images;

    const int side = std::stoi(argv[2]);
    const SaveSettings saving{.type = argv[1], .box = {side, side}, .orientBitmap = false};
    const std::filesystem::path folder = std::filesystem::absolute(argv[3]);
    // Written from the threads of the queue. One failure makes it 1 for good, and the other files
    // are still saved.
    std::atomic<int> status = 0;
    RAOperationQueue queue;
    for (int i = 4; i < argc; ++i) {
        // The file is copied into the operation, since the loop has moved on when it runs.
        // Everything else is taken by reference and has to outlive the queue's work.
        queue.addOperation([&, file = std::filesystem::absolute(argv[i])](const std::stop_token &) {
            try {
                saveImage(*IVImage::imageWithPath(file), folder / file.filename(), saving);
            } catch (const std::exception &error) {
                std::cerr << error.what() << '\n';
                status = 1;
            }
        });
    }
    // Only now is the status final, and only now may the things referred to go.
    queue.waitUntilDone();
    return status;
}
