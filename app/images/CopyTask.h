#pragma once

#include "FileTask.h"
#include "NameClashes.h"

#include <vector>

// Copies or moves files and folders into a folder.
class CopyTask : public FileTask {
public:
    enum class Kind { Copy, Move };

    CopyTask(Kind kind, const std::vector<std::filesystem::path> &items, const std::filesystem::path &folder);

private:
    QString nameOf(size_t item) const override;
    Outcome process(size_t item, const std::stop_token &stop) override;
    void place(size_t item, const std::filesystem::path &to, const std::stop_token &stop);

    const Kind m_kind;
    const std::vector<std::filesystem::path> m_items;
    NameClashes m_clashes;
};
