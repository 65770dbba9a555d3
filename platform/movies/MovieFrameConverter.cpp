#include "MovieFrameConverter.h"

#include <QFileInfo>
#include <QLibrary>

// The build says where it stands, seen from the program's folder.
std::unique_ptr<MovieFrameConverter> MovieFrameConverter::make()
{
    static const auto makeConverter = [] {
        const QString program = QFileInfo("/proc/self/exe").canonicalPath();
        QLibrary file(program + "/" VOSK_LIBRARIES "/vosk-movies.so");
        const auto function =
            reinterpret_cast<MovieFrameConverter *(*)()>(file.resolve("makeFrameConverter"));
        if (!function)
            qWarning("Movies can't be played: %s", qUtf8Printable(file.errorString()));
        return function;
    }();
    return std::unique_ptr<MovieFrameConverter>(makeConverter ? makeConverter() : nullptr);
}
