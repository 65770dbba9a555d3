#pragma once

#include "FileTask.h"
#include "FileTransfer.h"

#include <optional>

// A step of a command that takes a file somewhere, or away.
struct TransferStep {
    QString name;
    std::filesystem::path file;
    std::function<void(FileTransfer &)> take;
};

// Such steps as a task. One that fails keeps none of the others, and the report names it.
class TransferTask : public FileTask {
public:
    enum class Kind { Moves, Trashes, Removes };

    TransferTask(Kind kind, const QString &failureTitle, std::vector<TransferStep> steps);

    // A few files at once, while the user waits. Many, or those that other tasks still need, in the queue.
    static void carryOut(const std::shared_ptr<TransferTask> &task);

private:
    static Texts textsOf(Kind kind, const QString &failureTitle);
    Use use() const override { return m_kind == Kind::Moves ? Use::Moves : Use::Removes; }
    Paths filesOf(size_t item) const override { return {m_steps[item].file}; }
    QString nameOf(size_t item) const override { return m_steps[item].name; }
    Outcome process(size_t item, const std::stop_token &stop) override;
    void finish(const std::stop_token &) override { m_transfer.reset(); }
    QString summary(const QStringList &) const override { return {}; }

    const Kind m_kind;
    const std::vector<TransferStep> m_steps;
    std::optional<FileTransfer> m_transfer{std::in_place}; // until the end
};

// For a command that only has to move files.
void transferInBackground(
    const QString &failureTitle, std::vector<TransferStep> steps, std::function<void()> rest = {});
