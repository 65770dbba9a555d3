#include "IVEditingManager.h"

#include <sys/xattr.h>

#include "ExtendedAttributes.h"
#include "ImageNews.h"
#include "support.h"

namespace fs = std::filesystem;

namespace {

// A session of the program: what it saves is there when it ends.
struct Session {
    Edits edits(const fs::path &file) { return object(file)->edits(); }
    std::shared_ptr<IVEditingObject> object(const fs::path &file)
    {
        return manager.editingObjectForFSRef(KXFSRef::fsRefForPath(file));
    }

    IVEditingManager manager;
};

Edits everything()
{
    Edits edits;
    edits.frames[Edits::AllFrames] = {6, QRect(10, 20, 300, 400), -2.5};
    edits.frames[2] = {std::nullopt, std::nullopt, 1.25};
    edits.iptc = {{"Exif.IPTC.Headline", "Übung"}, {"UserComment", "<a & b>"}};
    edits.location = GeoLocation{52.5, -13.25};
    edits.rating = 4;
    edits.flagged = true;
    edits.keywords = {"Berlin", "Été"};
    edits.tags = {{"Red", 6}, {"Work", 0}};
    return edits;
}

void edit(const fs::path &file, const Edits &edits)
{
    Session session;
    session.object(file)->change([&](Edits &now) { now = edits; });
}

} // namespace

TEST(Edits, standInTheFileAsOthersReadThem)
{
    TempFolder folder;
    const auto file = folder / "a.jpg";
    writeFile(file, "");
    edit(file, everything());
    EXPECT_EQ(Session().edits(file), everything());

    EXPECT_EQ(output("python3 -c 'import os, plistlib\n"
                     "for name in sorted(os.listxattr(\""
                  + file.string()
                  + "\")):\n"
                    "  value = plistlib.loads(os.getxattr(\""
                  + file.string()
                  + "\", name))\n"
                    "  if type(value) == bytes: value = plistlib.loads(value)\n"
                    "  print(name[5:], value)'"),
        "com.apple.metadata:_kMDItemUserTags ['Red\\n6', 'Work']\n"
        "com.apple.metadata:kMDItemOMUserTags ['Berlin', 'Été']\n"
        "com.apple.metadata:kMDItemStarRating 4.0\n"
        "com.apple.metadata:kMDItemVoskFlagTag YES\n"
        "kMDItemVoskGeoTag {'c': False, 'lat': 52.5, 'lng': -13.25}\n"
        "org.vosk.vosk.Crop {'-1': {'a': -2.5, 'h': 400.0, 'w': 300.0, 'x': 10.0, 'y': 20.0}, "
        "'2': {'a': 1.25}}\n"
        "org.vosk.vosk.ExifOrientation {'-1': 6}\n"
        "org.vosk.vosk.IPTC {'Exif.IPTC.Headline': 'Übung', 'UserComment': '<a & b>'}\n");
}
