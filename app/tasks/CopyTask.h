#pragma once

#include "FileTask.h"
#include "FileTransfer.h"
#include "NameClashes.h"

// Copies or moves files and folders into a folder.
class CopyTask : public FileTask {
public:
    enum class Kind { Copy, Move };

    // Without names, the items keep theirs.
    CopyTask(Kind kind, const Paths &items, const std::filesystem::path &folder, const Paths &names = {});

    // Item and folder are followed wherever they go.
    struct Placed {
        KXFSRef item;
        KXFSRef oldFolder;
        std::filesystem::path oldName;
        FileTransfer::Replaced replaced;
    };
    // What was copied or moved, once the task has ended.
    const std::vector<Placed> &placed() const { return m_placed; }

private:
    using Existing = FileTransfer::Existing;

    Use use() const override { return m_kind == Kind::Copy ? Use::Reads : Use::Moves; }
    Paths filesOf(size_t item) const override { return {m_items[item]}; }
    std::filesystem::path target() const override { return m_folder; }
    QString nameOf(size_t item) const override;
    QString statusOf(size_t item) const override;
    void begin(const std::stop_token &stop) override;
    Outcome process(size_t item, const std::stop_token &stop) override;
    void finish(const std::stop_token &stop) override;
    Outcome settle(const FileTransfer::Clash &clash, size_t item, const std::filesystem::path &to,
        const std::stop_token &stop);
    Outcome place(
        size_t item, const std::filesystem::path &to, Existing existing, const std::stop_token &stop);

    const Kind m_kind;
    const Paths m_items;
    const Paths m_names;
    const std::filesystem::path m_folder;
    NameClashes m_clashes;
    std::optional<FileTransfer> m_transfer{std::in_place}; // until the end
    std::set<std::filesystem::path> m_companions; // among the items
    std::vector<Placed> m_placed;
};
