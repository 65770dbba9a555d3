#include "BatchTargets.h"

#include "TrashedVersion.h"
#include "freeNames.h"
#include "saveImage.h"
#include "text.h"

#include <QScopeGuard>

using Existing = FileTransfer::Existing;

namespace {

QString warningForOriginal(bool hasTrash)
{
    return hasTrash
        ? text("It is the original. If you replace it, it goes to the Trash.")
        : text("It is the original, and there is no Trash here. If you replace it, it will be gone "
               "for good, with all that a saved picture doesn't keep: more than 8 bits a colour, "
               "layers and part of the metadata.");
}

// The original may be where a link leads.
bool goesToTrash(const std::filesystem::path &file, const std::filesystem::path &source)
{
    return TrashedVersion::isPossible(isOwnFile(source, file) ? canonical(file) : file);
}

} // namespace

BatchTargets::BatchTargets(size_t numberOfFiles)
    : m_clashes("An item named “%1” already exists in this location. Do you want to replace it or rename the "
                "new one?",
        true, numberOfFiles > 1)
{
}

void BatchTargets::addSource(const Path &file)
{
    if (const auto identity = FileIdentity::ofTarget(file))
        ++m_sources[*identity];
}

std::optional<BatchTargets::Target> BatchTargets::settle(
    const Path &wanted, const Path &source, const std::stop_token &stop)
{
    std::filesystem::create_directories(wanted.parent_path());
    const auto isOtherSource = [&](const Path &path) {
        const auto identity = FileIdentity::ofTarget(path);
        const auto found = identity ? m_sources.find(*identity) : m_sources.end();
        return found != m_sources.end() && (found->second > 1 || identity != FileIdentity::ofTarget(source));
    };
    // Only the name that the user chose is worth a question.
    const auto isUsed = [&](const Path &path) {
        return path == wanted ? isOtherSource(path) : m_transfer->clashAt(path).has_value();
    };
    const Path path = m_names.claim(wanted, isUsed);
    const auto clash = m_transfer->clashAt(path);
    if (!clash)
        return Target{path};

    const bool hasTrash = goesToTrash(path, source);
    switch (isOwnFile(source, path) ? m_clashes.askWithWarning(*clash, warningForOriginal(hasTrash), stop)
                                    : m_clashes.ask(*clash, hasTrash, stop)) {
    case NameClashes::Answer::Rename:
        return Target{m_names.claimNumbered(wanted, isUsed)};
    case NameClashes::Answer::Replace:
        return Target{path, hasTrash ? Existing::Trash : Existing::Delete};
    case NameClashes::Answer::Skip:
        return Target();
    case NameClashes::Answer::Stop:
        break;
    }
    return {};
}

BatchTargets::Target BatchTargets::settleChosen(
    const Path &chosen, bool replaces, const Path &source, const std::stop_token &stop)
{
    if (replaces && goesToTrash(chosen, source))
        return {chosen, Existing::Trash};
    return BatchTargets(1).settle(chosen, source, stop).value_or(Target());
}

void BatchTargets::place(const UnfinishedItem &made, const Target &target)
{
    const std::lock_guard lock(m_placing);
    m_transfer->place(made, target.path, target.existing);
}

void BatchTargets::finish()
{
    const auto end = qScopeGuard([this] { m_transfer.reset(); });
    m_transfer->flush();
}
