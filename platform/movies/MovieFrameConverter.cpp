#include "MovieFrameConverter.h"

#include "startDecoder.h"

#include <QLibrary>

std::unique_ptr<MovieFrameConverter> MovieFrameConverter::make()
{
    static const auto makeConverter = [] {
        QLibrary file(QString::fromStdString(KXImageIO::pathOfPart("vosk-movies.so")));
        const auto function =
            reinterpret_cast<MovieFrameConverter *(*)()>(file.resolve("makeFrameConverter"));
        if (!function)
            qWarning("Movies can't be played: %s", qUtf8Printable(file.errorString()));
        return function;
    }();
    return std::unique_ptr<MovieFrameConverter>(makeConverter ? makeConverter() : nullptr);
}
