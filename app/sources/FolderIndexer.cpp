#include "FolderIndexer.h"

#include "FileFacts.h"
#include "FileKind.h"
#include "IVEditingObject.h"
#include "Metadata.h"
#include "SearchQuery.h"
#include "SearchScope.h"
#include "Sidecars.h"
#include "entryNames.h"
#include "lookAtAll.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include <QHash>

using namespace std::chrono_literals;

namespace {

constexpr auto longestIndexing = 1s;
constexpr quint64 unsureStamp = 1; // the next change may leave the same one

// As the file has them. The edits that windows share may not have heard of its change yet.
QByteArray storedFacts(const std::string &path, bool isMovie)
{
    const KXFSRef ref = KXFSRef::fsRefForPath(path);
    if (!ref)
        return {};
    const auto edits = std::make_shared<IVEditingObject>(ref);
    const auto version = PictureState::of(path);
    const auto described = describedMetadata(path, isMovie);
    edits->setOwnValues(IVEditingObject::OwnValues::of(described), version, markInDescribed(described));
    return SearchQuery::factsOf(edits->edits(), isMovie);
}

} // namespace

struct FolderIndexer::Listing {
    std::string folder; // with its slash
    std::unique_ptr<DIR, int (*)(DIR *)> directory;
    StatesByName states = statesOnShare(folder);
    std::vector<std::string> pictures = {};
    std::set<std::string> attributeFiles = {}; // "._name"
    KXImageIO::Sidecars sidecars = {};
    std::set<std::string> subfolders = {};

    // 0 when there is no such file. Setting an attribute changes only the ctime; memory cards have none.
    quint64 stampOf(const std::string &name) const
    {
        const auto known = stateIn(states, name);
        const auto state = known ? known : FileState::ofTarget(folder + name);
        if (!state)
            return 0;
        if (!state->isSettled)
            return unsureStamp;
        return qHashMulti(0, state->changeTime, state->contentTime / FileState::second,
            state->contentTime % FileState::second, int64_t(state->size));
    }

    IndexedFile fileNamed(const std::string &name) const
    {
        IndexedFile file{name, stampOf(name), 0, {}};
        if (const std::string sidecar = sidecars.of(name); !sidecar.empty() && file.stamp)
            file.sidecarStamp = stampOf(sidecar);
        if (attributeFiles.contains("._" + name) && file.stamp && file.stamp != unsureStamp) {
            const quint64 beside = stampOf("._" + name);
            file.stamp = beside == unsureStamp ? unsureStamp : qHashMulti(0, file.stamp, beside);
        }
        return file;
    }
};

std::optional<FolderIndexer::Result> FolderIndexer::read(
    const std::string &folder, const IndexedFiles &known, FileCrew &crew, const std::stop_token &stop)
{
    Listing listing{withEndSlash(folder), {opendir(folder.c_str()), closedir}};
    if (!listing.directory)
        return errno == ENOENT || errno == ENOTDIR || errno == EACCES ? std::optional(Result())
                                                                      : std::nullopt;
    if (stop.stop_requested() || !list(listing))
        return std::nullopt;

    Result result{{}, std::move(listing.subfolders)};
    IndexedFiles changed;
    for (const std::string &name : listing.pictures) {
        IndexedFile file = listing.fileNamed(name);
        if (stop.stop_requested())
            return std::nullopt;
        if (!file.stamp)
            continue;
        const auto before = std::ranges::lower_bound(known, name, {}, &IndexedFile::name);
        const bool isKnown = before != known.end() && before->name == name;
        const bool isSame = isKnown && before->stamp == file.stamp
            && before->sidecarStamp == file.sidecarStamp && file.stamp != unsureStamp
            && file.sidecarStamp != unsureStamp;
        if (!isSame)
            changed.push_back(std::move(file));
        if (isKnown)
            result.files.push_back(*before);
    }
    IndexedFiles read = readFacts(folder, changed, crew, stop);
    if (stop.stop_requested())
        return std::nullopt;
    result.hasMore = read.size() < changed.size();
    // Where both know a file, the first one counts.
    IndexedFiles files;
    std::ranges::set_union(
        read, result.files, std::back_inserter(files), {}, &IndexedFile::name, &IndexedFile::name);
    result.files.swap(files);
    return result;
}

// Those that were read before it was to take too long.
IndexedFiles FolderIndexer::readFacts(
    const std::string &folder, const IndexedFiles &files, FileCrew &crew, const std::stop_token &stop)
{
    const auto read = std::make_shared<IndexedFiles>(files); // a worker may be left behind with it
    const auto readFile = [folder = withEndSlash(folder), read](size_t i) {
        IndexedFile &file = (*read)[i];
        file.facts = storedFacts(folder + file.name, fileKindOf(file.name) == FileKind::Movie);
    };
    struct stat status = {};
    stat(folder.c_str(), &status);
    IndexedFiles done;
    for (const size_t i :
        crew.work(std::vector<uint64_t>(files.size(), status.st_dev), readFile, longestIndexing, stop))
        done.push_back((*read)[i]);
    return done;
}

bool FolderIndexer::list(Listing &listing)
{
    std::vector<std::string> sidecars;
    for (;;) {
        errno = 0;
        const dirent *entry = readdir(listing.directory.get());
        if (!entry)
            break;
        const std::string_view name = entry->d_name;
        int type = entry->d_type;
        if (const auto state = stateIn(listing.states, name))
            type = IFTODT(state->mode);
        else if (struct stat status = {}; type == DT_UNKNOWN
                 && !fstatat(dirfd(listing.directory.get()), entry->d_name, &status, AT_SYMLINK_NOFOLLOW))
            type = IFTODT(status.st_mode);
        if (type == DT_DIR && entryNames::isPicturePackage(name))
            type = DT_REG;

        if (type == DT_DIR) {
            if (name != "." && name != "..")
                listing.subfolders.emplace(name);
        } else if (name.starts_with("._")) {
            listing.attributeFiles.emplace(name);
        } else if (KXImageIO::isSidecar(name)) {
            sidecars.emplace_back(name);
        } else if (type == DT_REG && !entryNames::isHidden(name)) {
            const FileKind kind = fileKindOf(name);
            if (kind == FileKind::Picture || kind == FileKind::Movie)
                listing.pictures.emplace_back(name);
        }
    }
    const bool isWhole = errno == 0;
    if (!sidecars.empty()) {
        sidecars.insert(sidecars.end(), listing.pictures.begin(), listing.pictures.end());
        listing.sidecars = KXImageIO::Sidecars(sidecars);
    }
    std::ranges::sort(listing.pictures);
    return isWhole;
}
