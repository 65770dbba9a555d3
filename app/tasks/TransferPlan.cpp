#include "TransferPlan.h"

#include <algorithm>

#include <QString>

#include "Sidecars.h"
#include "fileContents.h"
#include "freeNames.h"

namespace fs = std::filesystem;

namespace {

bool areSameSidecars(const fs::path &a, const fs::path &b)
{
    constexpr size_t largest = 64 << 20;
    const auto bytes = regularFileContents(a, largest);
    return bytes && bytes == regularFileContents(b, largest);
}

bool mayBeOneFile(const fs::path &a, const fs::path &b)
{
    const auto nameOf = [](const fs::path &path) { return QString::fromStdString(path.filename()); };
    return !nameOf(a).compare(nameOf(b), Qt::CaseInsensitive)
        && fs::equivalent(a.parent_path(), b.parent_path());
}

} // namespace

TransferPlan TransferPlan::make(FileGroups &groups, const FileGroup &source, const Path &to, bool isMove)
{
    TransferPlan plan{.source = source, .to = to, .carried = {source.item}};
    const auto isOwn = [&](const Path &path) {
        return (isMove && path == source.item)
            || std::ranges::find(source.sidecars, path, &FileGroup::Sidecar::path) != source.sidecars.end();
    };
    const auto isOfAnother = [&](const Path &sidecar) {
        return std::ranges::any_of(groups.ownersOf(sidecar), [&](const Path &name) {
            return name != to.filename() && !(isMove && to.parent_path() / name == source.item);
        });
    };

    // Another task, or another program, may be at work in the same folder.
    const bool hasNamesake = groups.noticeNewcomer(to);
    for (const FileGroup::Sidecar &sidecar : source.sidecars)
        groups.noticeNewcomer(source.pathBeside(to, sidecar));

    // Sidecars there that the newcomer would take for its own. Pictures of one name share theirs by custom.
    FileGroup old = groups.groupOf(to);
    if (!hasNamesake && !old.sidecars.empty() && isRealFolder(source.item))
        old.sidecars.clear();
    std::erase_if(old.sidecars,
        [&](const FileGroup::Sidecar &sidecar) { return isOwn(sidecar.path) || isOfAnother(sidecar.path); });

    std::optional<Path> unreplaceable;
    for (const FileGroup::Sidecar &sidecar : source.sidecars) {
        const Path target = source.pathBeside(to, sidecar);
        const auto oldOne = std::ranges::find(old.sidecars, target, &FileGroup::Sidecar::path);
        const bool goesWithOld = oldOne != old.sidecars.end() && hasNamesake;
        if (target == sidecar.path)
            continue;
        const bool isTargetTaken = isTaken(target);
        if (!goesWithOld && isTargetTaken && areSameSidecars(sidecar.path, target)) {
            if (oldOne != old.sidecars.end())
                old.sidecars.erase(oldOne);
            if (!sidecar.isShared && !mayBeOneFile(sidecar.path, target))
                plan.spare.push_back(sidecar.path);
            continue;
        }
        plan.carried.sidecars.push_back(sidecar);
        if (oldOne == old.sidecars.end() && isTargetTaken && (!isRegularFile(target) || isOfAnother(target)))
            unreplaceable = target;
    }

    if (hasNamesake) {
        plan.inTheWay.push_back(old);
    } else {
        // Only an ".xmp" file would change how the newcomer looks. The others are most likely its own.
        const FileGroup arrived = plan.carried.at(to);
        for (const FileGroup::Sidecar &orphan : old.sidecars) {
            if (KXImageIO::isSidecar(orphan.path.native())
                || std::ranges::count(arrived.sidecars, orphan.path, &FileGroup::Sidecar::path))
                plan.inTheWay.push_back({orphan.path});
        }
    }
    if (unreplaceable)
        plan.clash = {.path = *unreplaceable, .isReplaceable = false};
    else if (!plan.inTheWay.empty())
        plan.clash = {.path = plan.inTheWay.front().item, .isFolder = isRealFolder(to)};
    return plan;
}
