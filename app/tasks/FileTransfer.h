#pragma once

#include "ItemCopy.h"
#include "KXFSRef.h"
#include "RenameJournal.h"
#include "TransferPlan.h"
#include "Trash.h"
#include "UnfinishedItem.h"

#include <deque>
#include <optional>
#include <set>

// Copies, moves, renames and trashes a file or folder together with its companions (FileGroup): all of them
// or none, also when the disk is full or the program is killed. Edits that wait are saved first, references
// follow, and nothing is removed before what takes its place stands. A shared sidecar is only ever copied.
//
// One object serves one task, on one thread at a time: it lists each folder once. Paths are absolute, without
// a closing slash. Failures are std::filesystem::filesystem_error, whose code says what to tell the user:
// std::errc::file_exists for a clash, operation_canceled after a stop. Its path may be a temporary one.
class FileTransfer {
public:
    using Path = std::filesystem::path;

    using Clash = TransferPlan::Clash;
    enum class Existing { Keep, Trash, Delete };
    struct Options {
        Existing existing = Existing::Keep; // what becomes of what is in the way
        std::stop_token stop = {};
        ItemCopy::Progress progress = {};
    };
    // What Undo needs.
    struct Trashed {
        FileGroup group; // in the trash
        FileState mark;
        KXFSRef folder; // where it was, wherever that is by now
        Path name;
    };
    using Replaced = std::vector<Trashed>;

    // Another program may have renamed it within its folder.
    Path placeOf(const KXFSRef &file);
    FileGroup groupOf(const Path &item) { return m_groups.groupOf(item); }
    // The sidecars that a link is shown with are those beside it, else those of what it leads to.
    FileGroup groupToCopy(const Path &item);

    // Without a source: for a new file, which has no sidecars.
    std::optional<Clash> clashAt(const Path &to, const FileGroup &source = {});
    // The path itself, or the first of "name 1.jpg" … "name 99.jpg" without a clash.
    Path freePath(const Path &to, const FileGroup &source = {});
    bool hasTrash(const Path &folder);

    // A link is copied as what it leads to; links in a folder stay links.
    Replaced copy(const Path &from, const Path &to, const Options &options);
    // Also renames. To another volume it copies, compares every byte, and only then removes.
    void move(const Path &from, const Path &to) { move(groupOf(from), to, Options()); }
    Replaced move(const FileGroup &source, const Path &to, const Options &options);
    // Gives its name to a new file that was written beside it: an export, an import.
    Replaced place(const UnfinishedItem &made, const Path &to, Existing existing);
    // Whether this object has put a file there.
    bool hasBrought(const Path &file) const { return m_brought.contains(file); }
    // Waits until the devices have all that was copied and placed. A task does so before it reports.
    void flush();

    Trashed trash(const Path &item) { return trash(groupOf(item)); }
    Trashed trash(const FileGroup &group);
    // Answers where it is now: under a numbered name if its own is taken.
    Path restore(const Trashed &trashed);
    // Deletes a file or an empty folder for good.
    void remove(const Path &item);

    Path spellingOf(const Path &file) { return m_groups.spellingOf(file); }
    std::vector<Path> filesOfShot(const Path &file) { return m_groups.filesOfShot(file); }
    std::set<Path> companionsAmong(const std::vector<Path> &items) { return m_groups.companionsAmong(items); }

private:
    TransferPlan checkedPlan(const FileGroup &source, const Path &to, bool isMove, Existing existing);
    Replaced moveAcross(const TransferPlan &plan, const Options &options);
    void respell(const FileGroup &source, const Path &to);
    Replaced arrive(const TransferPlan &plan, const RenameJournal::Steps &arrival, Existing existing);
    class WayToTrash;
    const Trash &trashOf(const Path &folder);

    // Hidden names for copies in the making. They are used again for each group.
    class Stage;
    std::deque<UnfinishedItem> m_unfinished;

    FileGroups m_groups;
    RenameJournal m_journal;
    std::map<Path, Trash> m_trashes; // by the folder that they serve
    WorkNote m_trashNote; // of all that comes or leaves there
    std::vector<Path> m_unflushed;
    std::set<Path> m_brought;
    std::set<Path> m_searched; // for what is missing there
};
