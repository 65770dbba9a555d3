#include "libraryReaders.h"

#include "DatabaseCopy.h"
#include "RecordedPaths.h"

namespace fs = std::filesystem;

namespace {

// What differs between the two generations of the database.
struct PhotosQueries {
    std::string pictures; // identifier, path, whether it lies outside the library
    std::string albums; // identifier, parent, name
    std::string members; // album, picture
};

std::string entityNumber(DatabaseCopy &database, const std::string &name)
{
    auto rows = database.query("SELECT Z_ENT FROM Z_PRIMARYKEY WHERE Z_NAME = '" + name + "'");
    return std::to_string(rows.next() ? rows.integer(0) : 0);
}

// Pictures of albums that others share lie apart.
std::string folderOfShared(const fs::path &library)
{
    std::error_code error;
    return fs::exists(library / "scopes", error) ? "scopes/cloudsharing/data/"
                                                 : "resources/cloudsharing/data/";
}

// The table of members is named by numbers that change with each version.
PhotosQueries assetQueries(DatabaseCopy &database, const fs::path &library)
{
    const bool isGeneric = database.hasTable("ZGENERICASSET");
    const std::string album = "Z_" + entityNumber(database, "Album");
    const std::string asset = "Z_" + entityNumber(database, isGeneric ? "GenericAsset" : "Asset");
    return {
        "SELECT Z_PK, CASE ZSAVEDASSETTYPE WHEN 10 THEN '' WHEN 4 THEN '" + folderOfShared(library)
            + "' ELSE 'originals/' END || IFNULL(ZDIRECTORY, '') || '/' || ZFILENAME, ZSAVEDASSETTYPE = 10 "
              "FROM "
            + (isGeneric ? "ZGENERICASSET" : "ZASSET") + " WHERE ZTRASHEDSTATE = 0 AND ZHIDDEN = 0",
        "SELECT Z_PK, ZPARENTFOLDER, ZTITLE FROM ZGENERICALBUM WHERE ZKIND IN (2, 4000) AND ZTRASHEDSTATE = 0"
        " ORDER BY Z_FOK_PARENTFOLDER",
        "SELECT " + album + "ALBUMS, " + asset + "ASSETS FROM " + album + "ASSETS",
    };
}

PhotosQueries versionQueries()
{
    return {
        "SELECT version.modelId, IIF(master.fileIsReference, '/', 'Masters/') || master.imagePath,"
        " master.fileIsReference FROM RKVersion version JOIN RKMaster master ON master.uuid = "
        "version.masterUuid"
        " WHERE version.isInTrash = 0 AND version.isHidden = 0",
        "WITH RECURSIVE folder(uuid, parent, name) AS (SELECT 'TopLevelAlbums', NULL, NULL UNION"
        " SELECT f.uuid, f.parentFolderUuid, f.name FROM RKFolder f JOIN folder ON f.parentFolderUuid = "
        "folder.uuid"
        " WHERE f.isInTrash = 0)"
        " SELECT uuid, parent, name FROM folder WHERE uuid != 'TopLevelAlbums' UNION ALL"
        " SELECT modelId, folderUuid, name FROM RKAlbum WHERE albumSubclass = 3 AND isMagic = 0 AND "
        "isInTrash = 0"
        " AND folderUuid IN (SELECT uuid FROM folder) ORDER BY 3",
        "SELECT albumId, versionId FROM RKAlbumVersion",
    };
}

} // namespace

LibraryCatalog libraryReaders::photos(const fs::path &file)
{
    DatabaseCopy database(file);
    const fs::path library = file.parent_path().parent_path();
    const PhotosQueries queries =
        database.hasTable("Z_PRIMARYKEY") ? assetQueries(database, library) : versionQueries();
    RecordedPaths paths(library);

    LibraryCatalog catalog;
    for (auto rows = database.query(queries.pictures); rows.next();) {
        if (const fs::path path = rows.text(1); !path.empty())
            catalog.pictures[rows.text(0)] =
                rows.integer(2) ? paths.find(path) : (library / path).lexically_normal();
    }
    for (auto rows = database.query(queries.albums); rows.next();)
        catalog.albums.push_back({rows.text(0), rows.text(1), QString::fromStdString(rows.text(2))});
    for (auto rows = database.query(queries.members); rows.next();)
        catalog.members.emplace(rows.text(0), rows.text(1));
    return catalog;
}
