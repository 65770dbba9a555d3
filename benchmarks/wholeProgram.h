#pragma once

#include "ImageIOInitialize.h"
#include "Program.h"

#include <filesystem>
#include <string>

#include <benchmark/benchmark.h>

#include <QBuffer>
#include <QImage>
#include <QTemporaryDir>

// For benchmarks of the program as it runs, with a home folder of its own that is gone afterwards.

inline std::filesystem::path home()
{
    return getenv("HOME");
}

// The bytes of a JPEG that takes no time.
inline std::string smallPicture()
{
    QImage picture(48, 32, QImage::Format_RGB32);
    picture.fill(Qt::darkGreen);
    QBuffer jpeg;
    picture.save(&jpeg, "JPEG");
    return jpeg.data().toStdString();
}

// What the benchmarks don't take of the arguments goes to the function that makes their files.
template <typename Application> void timeProgram(int argc, char **argv, void (*makeFiles)(int, char **))
{
    const QTemporaryDir folder;
    for (const char *name : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"})
        qputenv(name, folder.path().toLocal8Bit());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const Application application(argc, argv);
    benchmark::Initialize(&argc, argv);
    KXImageIO::ImageIOInitialize();
    makeFiles(argc, argv);
    const Program program;
    benchmark::RunSpecifiedBenchmarks();
}
