/*
 * Reads a Lightroom catalog through a DatabaseCopy, choosing the queries by the tables that it
 * finds. Pictures and album members are keyed by the database's own identifiers, so both have to
 * come from the same kind of table. The oldest layout gives pictures only; the later ones add
 * collections, stored either in tables of their own or as tags.
 */
#include "libraryReaders.h"

#include "DatabaseCopy.h"
#include "RecordedPaths.h"
#include "text.h"

namespace fs = std::filesystem;

namespace {

void checkPreviewsFolder(const fs::path &catalog)
{
    // For "Trip.lrcat" this is "Trip Previews.lrdata" in the same folder.
    const std::string name = catalog.stem().native() + " Previews.lrdata";
    if (!fs::is_directory(catalog.parent_path() / name))
        throw std::runtime_error(
            text("The folder “%1” is missing beside the catalog.", {QString::fromStdString(name)})
                .toStdString());
}

void readFirstVersion(DatabaseCopy &database, const fs::path &folder, LibraryCatalog &catalog)
{
    RecordedPaths paths(folder);
    for (auto rows = database.query("SELECT id_local, absolutePath FROM Adobe_imageFiles"); rows.next();)
        catalog.pictures[rows.text(0)] = paths.find(rows.text(1));
}

void readLightroomPictures(DatabaseCopy &database, const fs::path &folder, LibraryCatalog &catalog)
{
    RecordedPaths paths(folder);
    // Keyed by image and not by file, as the collections name images; two images of one file get
    // an entry each. The parts are joined without a slash, so pathFromRoot has to end with its
    // own: "2012/" and "a.jpg" give "2012/a.jpg".
    auto rows =
        database.query("SELECT image.id_local, root.absolutePath, root.relativePathFromCatalog,"
                       " folder.pathFromRoot || file.baseName || '.' || file.extension"
                       " FROM Adobe_images image JOIN AgLibraryFile file ON file.id_local = image.rootFile"
                       " JOIN AgLibraryFolder folder ON folder.id_local = file.folder"
                       " JOIN AgLibraryRootFolder root ON root.id_local = folder.rootFolder");
    while (rows.next()) {
        // Pictures that were moved together with their catalog.
        const fs::path beside = (folder / (rows.text(2) + rows.text(3))).lexically_normal();
        std::error_code error;
        // Tried only where a relative path is recorded. With "../Pics/" the picture is looked for
        // in the folder "Pics" next to the catalog's; if it isn't there, the absolute path is
        // used.
        const bool isBeside = !rows.text(2).empty() && fs::exists(beside, error);
        catalog.pictures[rows.text(0)] = isBeside ? beside : paths.find(rows.text(1) + rows.text(3));
    }
}

// The first query must give identifier, parent and name, the second album and picture, in this
// order. Members aren't filtered, so some may belong to albums that the first query left out.
void readCollections(DatabaseCopy &database, const char *albums, const char *members, LibraryCatalog &catalog)
{
    for (auto rows = database.query(albums); rows.next();)
        catalog.albums.push_back({rows.text(0), rows.text(1), QString::fromStdString(rows.text(2))});
    for (auto rows = database.query(members); rows.next();)
        catalog.members.emplace(rows.text(0), rows.text(1));
}

} // namespace

// The tables tell the version. Smart collections, whose members aren't stored, are left out, and so are
// sets that hold nothing else.
LibraryCatalog libraryReaders::lightroom(const fs::path &file)
{
    // Comes first, so that a missing folder is reported before the database is opened.
    checkPreviewsFolder(file);
    DatabaseCopy database(file);
    LibraryCatalog catalog;
    if (!database.hasTable("AgLibraryRootFolder")) {
        readFirstVersion(database, file.parent_path(), catalog);
        return catalog;
    }
    readLightroomPictures(database, file.parent_path(), catalog);
    // A systemOnly of NULL counts as 0, and the cast lets a text such as "0.0" count as 0 too. The
    // inner SELECT keeps the direct parents of whatever isn't a smart collection, which is how
    // sets get in. Older catalogs keep collections among their tags, told apart by kindName.
    if (database.hasTable("AgLibraryCollection"))
        readCollections(database,
            "SELECT id_local, parent, name FROM AgLibraryCollection"
            " WHERE CAST(IFNULL(systemOnly, 0) AS REAL) = 0"
            " AND (creationId = 'com.adobe.ag.library.collection' OR id_local IN (SELECT parent"
            " FROM AgLibraryCollection WHERE creationId != 'com.adobe.ag.library.smart_collection'))"
            " ORDER BY name COLLATE NOCASE",
            "SELECT collection, image FROM AgLibraryCollectionImage", catalog);
    else
        readCollections(database,
            "SELECT id_local, parent, name FROM AgLibraryTag"
            " WHERE kindName = 'AgCollectionTagKind' AND name IS NOT NULL ORDER BY name COLLATE NOCASE",
            "SELECT tag, image FROM AgLibraryTagImage", catalog);
    return catalog;
}
