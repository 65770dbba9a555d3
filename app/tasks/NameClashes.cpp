#include "NameClashes.h"

#include <QApplication>

#include "alert.h"
#include "onMainThread.h"
#include "text.h"

namespace {

const char *const sidecarQuestion =
    "Another picture has a sidecar named “%1” in this location. Do you want to "
    "rename the one that you’re bringing?";

QString warningFor(const FileTransfer::Clash &clash, bool hasTrash)
{
    if (clash.isFolder) {
        return hasTrash
            ? text("It is a folder. If you replace it, it goes to the Trash with all that is in it.")
            : text("It is a folder, and there is no Trash here. If you replace it, all that is in it "
                   "will be gone for good.");
    }
    return hasTrash ? text("What you replace goes to the Trash.")
                    : text("There is no Trash here. What you replace will be gone for good.");
}

} // namespace

NameClashes::NameClashes(const QString &question, bool mayReplace, bool hasSeveralItems)
    : m_question(question)
    , m_mayReplace(mayReplace)
    , m_hasSeveralItems(hasSeveralItems)
{
}

NameClashes::Answer NameClashes::ask(
    const FileTransfer::Clash &clash, bool hasTrash, const std::stop_token &stop)
{
    return askWithWarning(
        clash, m_mayReplace && clash.isReplaceable ? warningFor(clash, hasTrash) : QString(), stop);
}

NameClashes::Answer NameClashes::askWithWarning(
    const FileTransfer::Clash &clash, const QString &warning, const std::stop_token &stop)
{
    std::lock_guard lock(m_asking);
    if (m_answerToAll == Answer::Stop)
        return Answer::Stop;
    if (m_replacesAllDespite.contains(warning))
        return Answer::Replace;
    if (m_answerToAll)
        return *m_answerToAll;
    Answer answer = Answer::Stop;
    onMainThreadAndWait([&] {
        if (!stop.stop_requested())
            answer = show(clash, warning);
    });
    return answer;
}

// Without a warning there is no Replace.
NameClashes::Answer NameClashes::show(const FileTransfer::Clash &clash, const QString &warning)
{
    QList<std::pair<Answer, QString>> choices{{Answer::Rename, text("Rename")},
        {Answer::Replace, text("Replace")}, {Answer::Skip, text("Skip")}, {Answer::Stop, text("Stop")}};
    if (warning.isEmpty())
        choices.removeAt(1);
    Alert alert{.message = text(clash.isReplaceable ? m_question : sidecarQuestion,
                    {QString::fromStdString(clash.path.filename())}),
        .information = warning};
    for (const auto &[answer, title] : choices)
        alert.buttons.append(title);
    if (m_hasSeveralItems)
        alert.checkBox = text("Apply to all");

    const auto [button, isForAll] = runAlert(QApplication::activeWindow(), alert);
    const Answer answer = choices[button].first;
    if (isForAll && answer == Answer::Replace)
        m_replacesAllDespite.append(warning);
    else if (isForAll || answer == Answer::Stop)
        m_answerToAll = answer;
    return answer;
}
