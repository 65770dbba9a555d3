#include "TransferPlan.h"

#include "support.h"

namespace fs = std::filesystem;

namespace {

std::string textOf(const TransferPlan &plan, const fs::path &folder)
{
    std::string text;
    const auto add = [&](const char *what, const fs::path &path) {
        text += what + path.lexically_relative(folder).string() + ' ';
    };
    for (const FileGroup::Sidecar &sidecar : plan.carried.at(plan.to).sidecars)
        add("brings ", sidecar.path);
    for (const fs::path &path : plan.spare)
        add("spares ", path);
    for (const FileGroup &group : plan.inTheWay) {
        add("replaces ", group.item);
        for (const FileGroup::Sidecar &sidecar : group.sidecars)
            add("replaces ", sidecar.path);
    }
    if (plan.clash)
        add(!plan.clash->isReplaceable ? "stops at "
                : plan.clash->isFolder ? "asks about folder "
                                       : "asks about ",
            plan.clash->path);
    return text;
}

} // namespace

TEST(TransferPlan, KnowsWhatComesAlongAndWhatIsInTheWay)
{
    // Files, and folders with a slash. Each holds its own name or what follows "=".
    const struct {
        std::vector<std::string> files;
        const char *from;
        const char *to;
        std::string expected;
    } cases[] = {
        {{"here/a.jpg", "here/a.xmp"}, "here/a.jpg", "there/b.jpg", "brings there/b.xmp "},
        {{"here/a.jpg", "here/a.xmp"}, "here/a.jpg", "here/a.jpeg", ""},
        // A namesake goes with its own sidecar.
        {{"here/a.jpg", "there/a.jpg", "there/a.xmp"}, "here/a.jpg", "there/a.jpg",
            "replaces there/a.jpg replaces there/a.xmp asks about there/a.jpg "},
        {{"here/a.jpg", "there/a.jpg/"}, "here/a.jpg", "there/a.jpg",
            "replaces there/a.jpg asks about folder there/a.jpg "},
        // An ".xmp" file that was left there would describe the newcomer. Other notes do no harm.
        {{"here/a.jpg", "there/a.xmp"}, "here/a.jpg", "there/a.jpg",
            "replaces there/a.xmp asks about there/a.xmp "},
        {{"here/a.jpg", "there/a.aae"}, "here/a.jpg", "there/a.jpg", ""},
        {{"here/a.jpg", "here/a.aae", "there/a.aae"}, "here/a.jpg", "there/a.jpg",
            "brings there/a.aae replaces there/a.aae asks about there/a.aae "},
        {{"here/a/", "there/a.xmp"}, "here/a", "there/a", ""},
        // The same sidecar is there already. The second time, another picture needs it here.
        {{"here/a.jpg", "here/a.xmp=same", "there/a.xmp=same"}, "here/a.jpg", "there/a.jpg",
            "spares here/a.xmp "},
        {{"here/a.jpg", "here/a.cr2", "here/a.xmp=same", "there/a.xmp=same"}, "here/a.jpg", "there/a.jpg",
            ""},
        // Pictures of one name share a sidecar, which none of them may replace.
        {{"here/a.jpg", "there/a.cr2", "there/a.xmp"}, "here/a.jpg", "there/a.jpg", ""},
        {{"here/a.jpg", "here/a.xmp", "there/a.cr2", "there/a.xmp"}, "here/a.jpg", "there/a.jpg",
            "brings there/a.xmp stops at there/a.xmp "},
        {{"here/a.jpg", "here/a.xmp", "there/a.xmp/"}, "here/a.jpg", "there/a.jpg",
            "brings there/a.xmp stops at there/a.xmp "},
    };
    for (const auto &[files, from, to, expected] : cases) {
        const TempFolder folder;
        for (const std::string &file : files) {
            const size_t end = file.find('=');
            fs::create_directories((folder / file).parent_path());
            fs::create_directory(folder / "there");
            if (!file.ends_with('/'))
                writeFile(folder / file.substr(0, end), file.substr(end == file.npos ? 0 : end));
        }
        FileGroups groups;
        const auto plan = TransferPlan::make(groups, groups.groupOf(folder / from), folder / to, true);
        EXPECT_EQ(textOf(plan, folder.path()), expected) << testing::PrintToString(files) << " to " << to;
    }
}
