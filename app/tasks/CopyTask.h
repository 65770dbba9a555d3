#pragma once

#include "FileTask.h"
#include "NameClashes.h"

#include <filesystem>
#include <vector>

// Copies or moves files and folders into a folder.
class CopyTask : public FileTask {
public:
    enum class Kind { Copy, Move };

    CopyTask(Kind kind, const std::vector<std::filesystem::path> &items, const std::filesystem::path &folder);

    struct Placed {
        std::filesystem::path from;
        std::filesystem::path to;
    };
    // What was copied or moved, once the task has ended.
    const std::vector<Placed> &placed() const { return m_placed; }

private:
    QString nameOf(size_t item) const override;
    QString statusOf(size_t item) const override;
    Outcome process(size_t item, const std::stop_token &stop) override;
    void place(size_t item, const std::filesystem::path &to, const std::stop_token &stop);

    const Kind m_kind;
    const std::vector<std::filesystem::path> m_items;
    const std::filesystem::path m_folder;
    NameClashes m_clashes;
    std::vector<Placed> m_placed;
};
