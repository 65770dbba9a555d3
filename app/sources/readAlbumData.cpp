/*
 * Reads the property list of an iPhoto or Aperture library into a catalog of pictures, albums and
 * their members. Pictures are keyed as in the "Master Image List", and the key lists of rolls and
 * albums refer to the same keys. Recorded paths may date from another place of the library, so
 * they are carried over to the folder in which the list lies now.
 */
#include "libraryReaders.h"

#include "PropertyList.h"
#include "RecordedPaths.h"
#include "fileContents.h"
#include "isInside.h"
#include "text.h"

#include <stdexcept>

namespace fs = std::filesystem;

namespace {

// Equals 512 MiB, the limit passed to fileContents().
constexpr size_t largestList = 512 << 20; // some kilobytes a picture

std::string textAt(const QVariantMap &map, const char *key)
{
    return map.value(key).toString().toStdString();
}

// The user's own, and not what the program keeps of itself. Aperture has numbers: album, smart album, project
// and folder.
bool isUsersAlbum(const QVariantMap &album)
{
    // Compared as text, so a type stored as the number 1 matches as well as "1". An album without
    // a type is left out.
    static const QStringList types{"Regular", "Smart", "Folder", "1", "2", "4", "6"};
    return types.contains(album.value("Album Type").toString()) && !album.value("Master").toBool()
        && album.value("GUID").toString() != "lastImportAlbum";
}

// Aperture may name only a preview, "Previews/<folders>/<identifier>/<name>".
fs::path masterOfPreview(const fs::path &picture, const fs::path &library)
{
    if (!isInside(picture, library / "Previews"))
        return picture;
    // "Previews/2012/05/abc/x.jpg" loses its name and identifier, which leaves "2012/05" and leads
    // to "Masters/2012/05/x.jpg". The preview stays when no such file exists.
    const fs::path folders = picture.parent_path().parent_path().lexically_relative(library / "Previews");
    const fs::path master = (library / "Masters" / folders / picture.filename()).lexically_normal();
    std::error_code error;
    return fs::exists(master, error) ? master : picture;
}

void readMasterImages(const QVariantMap &data, const fs::path &library, LibraryCatalog &catalog)
{
    RecordedPaths paths(library);
    const fs::path archive = textAt(data, "Archive Path");
    const QVariantMap pictures = data.value("Master Image List").toMap();
    for (auto entry = pictures.begin(); entry != pictures.end(); ++entry) {
        const QVariantMap picture = entry.value().toMap();
        // The original goes before the edited or converted picture at "ImagePath". An entry whose
        // chosen path is empty is skipped.
        const fs::path recorded =
            textAt(picture, picture.contains("OriginalPath") ? "OriginalPath" : "ImagePath");
        if (recorded.empty())
            continue;
        // With the archive "/Old/Lib" and the library now at "/New/Lib", "/Old/Lib/Masters/a.jpg"
        // becomes "/New/Lib/Masters/a.jpg". Paths outside of the archive, or all when none is
        // recorded, are left to RecordedPaths.
        const fs::path path = !archive.empty() && isInside(recorded, archive)
            ? (library / recorded.lexically_relative(archive)).lexically_normal()
            : paths.find(recorded);
        catalog.pictures[entry.key().toStdString()] = masterOfPreview(path, library);
    }
}

void addKeyList(const LibraryCatalog::Album &album, const QVariantMap &entry, LibraryCatalog &catalog)
{
    // An album without a key list is still added, so that folders of albums can serve as parents.
    catalog.albums.push_back(album);
    for (const QVariant &key : entry.value("KeyList").toList())
        catalog.members.emplace(album.identifier, key.toString().toStdString());
}

} // namespace

LibraryCatalog libraryReaders::albumData(const fs::path &file)
{
    // Some versions write zero bytes, which no XML may hold.
    QByteArray bytes = fileContents(file, largestList).value_or(QByteArray());
    // Binary lists begin with "bplist" and need their zero bytes, so only the others are stripped.
    if (!bytes.startsWith("bplist"))
        bytes.removeIf([](char byte) { return byte == 0; });
    const QVariantMap data = PropertyList::read(bytes).toMap();
    if (!data.contains("Master Image List"))
        throw std::runtime_error(text("Its list of pictures is missing or damaged.").toStdString());

    LibraryCatalog catalog;
    readMasterImages(data, file.parent_path(), catalog);
    // Rolls and albums are numbered apart.
    const QVariantList rolls = data.value("List of Rolls").toList();
    // The heading to which all rolls belong, added only if there are some.
    if (!rolls.isEmpty())
        catalog.albums.push_back({"rolls", {}, text("Events")});
    for (const QVariant &entry : rolls) {
        const QVariantMap roll = entry.toMap();
        // The prefix keeps roll 5, "roll5", apart from album "5". Lists without "RollID" or
        // "RollName" have the album's keys instead.
        addKeyList({"roll" + textAt(roll, roll.contains("RollID") ? "RollID" : "AlbumId"), "rolls",
                       roll.value("RollName", roll.value("AlbumName")).toString()},
            roll, catalog);
    }
    for (const QVariant &entry : data.value("List of Albums").toList()) {
        if (const QVariantMap album = entry.toMap(); isUsersAlbum(album))
            addKeyList(
                {textAt(album, "AlbumId"), textAt(album, "Parent"), album.value("AlbumName").toString()},
                album, catalog);
    }
    return catalog;
}
