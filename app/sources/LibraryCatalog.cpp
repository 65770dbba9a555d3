#include "LibraryCatalog.h"

#include "text.h"

#include <climits>
#include <ranges>
#include <set>
#include <stdexcept>

namespace {

class AlbumTreeBuilder {
public:
    explicit AlbumTreeBuilder(const LibraryCatalog &catalog)
        : m_catalog(catalog)
    {
        for (const auto &album : catalog.albums) {
            m_children.emplace(album.parent, &album);
            m_unplaced.insert(album.identifier);
        }
    }

    LibraryAlbum top()
    {
        std::set<std::string> files;
        for (const auto &[identifier, path] : m_catalog.pictures)
            add(path, files);
        LibraryAlbum top{{}, {}, {files.begin(), files.end()}};

        const std::set<std::string> known = m_unplaced;
        for (const auto &album : m_catalog.albums) {
            if (!known.contains(album.parent))
                place(album, top, 0);
        }
        for (const auto &album : m_catalog.albums) // what is left lies in a cycle, or too deep
            place(album, top, 0);
        return top;
    }

private:
    static constexpr int deepest = 32;
    static constexpr int longestName = 255; // the sidebar measures all of it

    static auto valuesOf(const auto &map, const std::string &key)
    {
        const auto [first, end] = map.equal_range(key);
        return std::ranges::subrange(first, end);
    }

    void place(const LibraryCatalog::Album &album, LibraryAlbum &parent, int depth)
    {
        if (depth > deepest || !m_unplaced.erase(album.identifier))
            return;
        LibraryAlbum placed{album.identifier, album.name.left(longestName), filesOf(album)};
        for (const auto &child : valuesOf(m_children, album.identifier))
            place(*child.second, placed, depth + 1);
        parent.albums.push_back(std::move(placed));
    }

    // Several versions of a picture have one file.
    std::vector<std::string> filesOf(const LibraryCatalog::Album &album)
    {
        std::set<std::string> files;
        for (const auto &member : valuesOf(m_catalog.members, album.identifier)) {
            if (const auto found = m_catalog.pictures.find(member.second); found != m_catalog.pictures.end())
                add(found->second, files);
        }
        return {files.begin(), files.end()};
    }

    // One long path may be in all albums of a small library.
    void add(const std::filesystem::path &path, std::set<std::string> &files)
    {
        constexpr size_t largestTree = 512 << 20; // several times what a million pictures take
        if (path.native().size() >= PATH_MAX) // no file has it
            return;
        m_size += files.insert(path).second ? path.native().size() : 0;
        if (m_size > largestTree)
            throw std::runtime_error(text("This library is too large.").toStdString());
    }

    const LibraryCatalog &m_catalog;
    std::multimap<std::string, const LibraryCatalog::Album *> m_children;
    std::set<std::string> m_unplaced;
    size_t m_size = 0;
};

} // namespace

LibraryAlbum albumTree(const LibraryCatalog &catalog)
{
    return AlbumTreeBuilder(catalog).top();
}
