#include "PhotoLibrary.h"

#include "isInside.h"
#include "libraryReaders.h"
#include "trustedLinks.h"

#include <QDir>

namespace fs = std::filesystem;

struct PhotoLibrary::Kind {
    const char *name;
    const char *identifier;
    std::string_view ending; // of the data file's path; with a slash first where it lies in the library
    LibraryCatalog (*read)(const fs::path &dataFile);

    bool isFolder() const { return ending.starts_with('/'); }
};

namespace {

// The first that fits holds: libraries keep stubs of the files that their forerunners had.
constexpr PhotoLibrary::Kind libraryKinds[] = {
    {"Photos", "com.apple.Photos", "/database/Photos.sqlite", libraryReaders::photos},
    {"Photos", "com.apple.Photos", "/database/photos.db", libraryReaders::photos},
    {"Aperture", "com.apple.Aperture", "/ApertureData.xml", libraryReaders::albumData},
    {"iPhoto", "com.apple.iPhoto", "/AlbumData.xml", libraryReaders::albumData},
    {"Lightroom", "com.adobe.Lightroom", ".lrcat", libraryReaders::lightroom},
};

// What a stranger's catalog names in the user's home would go wherever he sends its pictures.
void leaveOutPrivateFiles(LibraryCatalog &catalog, const fs::path &dataFile)
{
    std::error_code unknown;
    const fs::path home = fs::canonical(QDir::homePath().toStdString(), unknown);
    const auto isPrivate = [&](const fs::path &file) {
        std::error_code isNone;
        return isInside(fs::weakly_canonical(file, isNone), home);
    };
    if (!unknown && trustedLinks::isOfOthers(dataFile) && !isPrivate(dataFile))
        std::erase_if(catalog.pictures, [&](const auto &picture) { return isPrivate(picture.second); });
}

} // namespace

PhotoLibrary::PhotoLibrary(const Kind &kind, fs::path dataFile)
    : m_kind(&kind)
    , m_dataFile(std::move(dataFile))
{
}

std::optional<PhotoLibrary> PhotoLibrary::withDataFile(const fs::path &file)
{
    for (const Kind &kind : libraryKinds) {
        if (file.native().ends_with(kind.ending))
            return PhotoLibrary(kind, file);
    }
    return std::nullopt;
}

std::vector<PhotoLibrary> PhotoLibrary::at(const fs::path &chosen)
{
    std::error_code error;
    if (const auto library = withDataFile(chosen); library && fs::is_regular_file(chosen, error))
        return {*library};
    for (const Kind &kind : libraryKinds) {
        const fs::path file = (chosen / kind.ending.substr(1)).lexically_normal();
        if (kind.isFolder() && fs::is_regular_file(file, error))
            return {PhotoLibrary(kind, file)};
    }
    std::vector<PhotoLibrary> catalogs;
    for (fs::directory_iterator entry(chosen, error), end; !error && entry != end; entry.increment(error)) {
        const auto library = withDataFile(entry->path());
        if (library && !library->m_kind->isFolder() && !entry->path().filename().native().starts_with('.'))
            catalogs.push_back(*library);
    }
    return catalogs;
}

fs::path PhotoLibrary::path() const
{
    const std::string &file = m_dataFile.native();
    return m_kind->isFolder() ? file.substr(0, file.size() - m_kind->ending.size()) : file;
}

QString PhotoLibrary::name() const
{
    return QString::fromStdString(path().stem());
}

QString PhotoLibrary::kindName() const
{
    return m_kind->name;
}

QString PhotoLibrary::identifier() const
{
    return m_kind->identifier + QString(":/") + QString::fromStdString(m_dataFile);
}

LibraryAlbum PhotoLibrary::read() const
{
    LibraryCatalog catalog = m_kind->read(m_dataFile);
    leaveOutPrivateFiles(catalog, m_dataFile);
    LibraryAlbum top = albumTree(catalog);
    top.name = name();
    return top;
}
