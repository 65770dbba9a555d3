#include "MovieLibrary.h"

#include <QFileInfo>
#include <QLibrary>

// The build says where it stands, seen from the program's folder.
const MovieLibrary *MovieLibrary::shared()
{
    static const MovieLibrary *const loaded = [] {
        const QString program = QFileInfo("/proc/self/exe").canonicalPath();
        QLibrary file(program + "/" VOSK_LIBRARIES "/vosk-movies.so");
        const auto library = reinterpret_cast<const MovieLibrary *(*)()>(file.resolve("movieLibrary"));
        if (!library)
            qWarning("Movies can't be read: %s", qUtf8Printable(file.errorString()));
        return library ? library() : nullptr;
    }();
    return loaded;
}
