#pragma once

#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

// Finds what stands for a file by its path, for as long as somebody else holds it. Every folder has a table
// of its names, so that large folders are as quick as small ones and a folder's content is found without
// looking at all the rest. The owner locks.
template <typename File> class FilesByPath {
public:
    std::shared_ptr<File> find(const std::string &path) const
    {
        const auto folder = m_folders.find(folderOf(path));
        if (folder == m_folders.end())
            return nullptr;
        const auto file = folder->second.find(nameOf(path));
        return file != folder->second.end() ? file->second.lock() : nullptr;
    }

    void insert(const std::string &path, const std::shared_ptr<File> &file)
    {
        if (++m_count > m_limit)
            removeExpired();
        auto folder = m_folders.find(folderOf(path));
        if (folder == m_folders.end())
            folder = m_folders.emplace(folderOf(path), Names()).first;
        folder->second[nameOf(path)] = file;
    }

    // Removes a file or folder with all that it holds.
    std::vector<std::shared_ptr<File>> take(const std::string &path)
    {
        std::vector<std::shared_ptr<File>> taken;
        const auto add = [&taken](const std::weak_ptr<File> &file) {
            if (auto living = file.lock())
                taken.push_back(std::move(living));
        };
        if (const auto folder = m_folders.find(folderOf(path)); folder != m_folders.end()) {
            if (const auto removed = folder->second.extract(nameOf(path)))
                add(removed.mapped());
        }
        const std::string inside = path + '/';
        auto folder = m_folders.lower_bound(inside);
        while (folder != m_folders.end() && folder->first.starts_with(inside)) {
            for (const auto &[name, file] : folder->second)
                add(file);
            folder = m_folders.erase(folder);
        }
        return taken;
    }

    void removeExpired()
    {
        m_count = 0;
        for (auto folder = m_folders.begin(); folder != m_folders.end();) {
            std::erase_if(folder->second, [](const auto &file) { return file.second.expired(); });
            m_count += folder->second.size();
            folder = folder->second.empty() ? m_folders.erase(folder) : std::next(folder);
        }
        m_limit = 2 * m_count + 1000;
    }

private:
    static std::string_view folderOf(std::string_view path) { return path.substr(0, path.rfind('/') + 1); }
    static std::string nameOf(const std::string &path) { return path.substr(path.rfind('/') + 1); }

    using Names = std::unordered_map<std::string, std::weak_ptr<File>>;
    // With a slash at the end, so that what a folder holds follows it.
    std::map<std::string, Names, std::less<>> m_folders;
    size_t m_count = 0; // of names, or more
    size_t m_limit = 1000;
};
