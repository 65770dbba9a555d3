#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace KXImageIO {

// "a.xmp", in any letter case.
bool isSidecar(std::string_view name);

// What the path of a picture has in common with that of its sidecar: "a" for "A.JPG" and for "a.xmp".
std::string commonStem(std::string_view path);

// Which file of a folder describes a picture: "a.xmp" belongs to "a.jpg" and to "a.cr2". Letter case counts
// only where it tells two pictures apart.
class Sidecars {
public:
    Sidecars() = default;
    explicit Sidecars(const std::vector<std::string> &names); // of the folder's files

    // Names; empty when there is none.
    std::string of(const std::string &picture) const;

private:
    struct Sidecar {
        std::string name;
        bool isOthers = false; // for pictures that are spelled in another way
    };

    std::multimap<std::string, Sidecar> m_sidecars; // by common stem
};

// The same for those who don't have the folder's names. It is listed once, until it changes. An empty path
// when there is none.
std::filesystem::path findSidecar(const std::filesystem::path &picture);
// To be told by whoever reads a folder for the first time, or sees that sidecars have changed: the time of a
// card's top folder stands still, and that of folders on some other computers.
void forgetSidecars();

} // namespace KXImageIO
