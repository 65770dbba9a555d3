#include "FileKind.h"

#include <algorithm>
#include <string>
#include <unordered_map>

#include <QMimeDatabase>

namespace {

// Those of all formats that we read, since the lists of many desktops lack some.
constexpr std::string_view pictureEndings[] = {"3fr", "acorn", "af", "afdesign", "afphoto", "afpub",
    "afpublisher", "apng", "arw", "avif", "avifs", "bmp", "bw", "clip", "cr2", "cr3", "crw", "cur", "dcr",
    "dib", "dng", "erf", "exr", "fff", "gif", "gpr", "hdr", "heic", "heics", "heif", "heifs", "hif", "icns",
    "ico", "iiq", "j2c", "j2k", "jfif", "jif", "jp2", "jpc", "jpe", "jpeg", "jpf", "jpg", "jpm", "jpx", "jxl",
    "k25", "kdc", "koa", "mef", "mos", "mrw", "nef", "nrw", "orf", "pam", "pbm", "pct", "pef", "pfm", "pgm",
    "pict", "png", "pnm", "ppm", "psb", "psd", "pxd", "raf", "raw", "rgb", "rgba", "rw2", "rwl", "sgi", "sr2",
    "srf", "srw", "svg", "svgz", "tga", "tif", "tiff", "webp", "x3f", "xbm", "xpm"};
static_assert(std::ranges::is_sorted(pictureEndings));

FileKind kindInDesktopList(const std::string &ending)
{
    const auto types = QMimeDatabase().mimeTypesForFileName(QString::fromStdString("file." + ending));
    const QMimeType type = types.value(0);
    if (type.name().startsWith("image/"))
        return FileKind::Picture;
    if (type.name().startsWith("video/"))
        return FileKind::Movie;
    return type.isValid() && type.inherits("application/pdf") ? FileKind::PDF : FileKind::Other;
}

} // namespace

FileKind fileKindOf(std::string_view name)
{
    const size_t dot = name.find_last_of("./");
    if (dot == name.npos || name[dot] == '/')
        return FileKind::Other;
    std::string ending(name.substr(dot + 1));
    std::ranges::transform(
        ending, ending.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; });
    if (std::ranges::binary_search(pictureEndings, ending))
        return FileKind::Picture;

    // The desktop's list is slow, and a search asks about each file of a home.
    constexpr size_t mostEndings = 1000;
    thread_local std::unordered_map<std::string, FileKind> known;
    if (const auto found = known.find(ending); found != known.end())
        return found->second;
    if (known.size() == mostEndings)
        known.clear();
    return known[ending] = kindInDesktopList(ending);
}

std::span<const std::string_view> endingsOfPictures()
{
    return pictureEndings;
}
