#pragma once

#include "BatchProcessor.h"
#include "ClaimedNames.h"
#include "FileTask.h"
#include "FileTransfer.h"
#include "MovedItem.h"
#include "RenameNote.h"

#include <optional>
#include <vector>

#include <QMultiHash>

// Renames files within their folders, with their companions. A file whose name another one wants goes first,
// so only a ring of names needs a temporary one, which is visible; a ring is renamed whole or not at all. A
// name that stays taken, in whatever letter case, gets a number. Nothing is overwritten. A job that is killed
// is finished later.
class BatchProcessorRenameOperation : public FileTask {
public:
    using Path = std::filesystem::path;
    using Naming = std::function<Path(size_t item)>; // asked once for each, in order, in the background

    BatchProcessorRenameOperation(const std::vector<KXFSRef> &files, Naming naming);
    // For files that were renamed before: only those, with no other companions than they had. Their names may
    // differ in their letter case alone.
    BatchProcessorRenameOperation(const std::vector<MovedItem> &files, Naming naming);

    // Starts the task, which becomes one step of undo. Main thread.
    static void renameAll(const ImageList &images, BatchProcessor processor);
    // Finishes the jobs that nobody works on any more, tells the user how far they had come, and makes each
    // of them one step of undo. May wait for a disk.
    static void finishLeftovers();

    struct Renamed {
        MovedItem file;
        Path before; // names
        Path after;
    };
    std::vector<Renamed> renamed() const; // once the task has ended

private:
    struct Item {
        enum State { Waiting, MakingRoom, Ended };

        KXFSRef file;
        std::optional<MovedItem> moved = {}; // once it was renamed, by this job or an earlier one
        Path before = {}; // its name, also before the job was cut short
        Path old = {};
        Path wanted = {};
        Path target = {};
        Path now = {};
        State state = Waiting;
    };
    struct Move {
        size_t item;
        Path from;
    };

    static std::shared_ptr<BatchProcessorRenameOperation> finishing(const RenameNote::Files &files);
    static void addToQueue(const std::shared_ptr<BatchProcessorRenameOperation> &task);
    void tellHowFarItCame(size_t numberRenamed) const;

    void begin(const std::stop_token &stop) override;
    Outcome process(size_t item, const std::stop_token &stop) override;
    void finish(const std::stop_token &stop) override;
    QString nameOf(size_t item) const override;
    Use use() const override { return Use::Moves; }
    Paths filesOf(size_t item) const override { return {m_items[item].file.path()}; }

    void askForName(size_t item);
    void settleNames();
    void noteNames();
    std::string shotOf(const Item &item) const;
    FileGroup sourceOf(size_t item);
    std::optional<size_t> itemInTheWayOf(size_t item) const;
    void rename(size_t item);
    void putAside(size_t item);
    void move(size_t item, const Path &to);
    void takeBackRing(const std::exception &why);
    ClaimedNames::Test clashesFor(size_t item);

    const Naming m_naming;
    std::vector<Item> m_items;
    const Qt::CaseSensitivity m_letterCase;
    ClaimedNames m_names{m_letterCase};
    QMultiHash<std::string, size_t> m_leaving; // by their shots, while they have those names
    std::set<size_t> m_aside;
    std::vector<Move> m_ring; // since the first of those was put aside
    std::optional<FileTransfer> m_transfer{std::in_place}; // until the end
    RenameNote m_note; // until the step of undo is made
    std::optional<size_t> m_numberDoneBefore; // of a job that was cut short
};
