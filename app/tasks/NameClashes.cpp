#include "NameClashes.h"

#include <QApplication>

#include "alert.h"
#include "onMainThread.h"
#include "text.h"

NameClashes::NameClashes(const QString &question, bool mayReplace, bool hasSeveralItems)
    : m_question(question)
    , m_mayReplace(mayReplace)
    , m_hasSeveralItems(hasSeveralItems)
{
}

NameClashes::Answer NameClashes::ask(const QString &name, const std::stop_token &stop)
{
    std::lock_guard lock(m_asking);
    if (m_answerToAll)
        return *m_answerToAll;
    Answer answer = Answer::Stop;
    onMainThreadAndWait([&] {
        if (!stop.stop_requested())
            answer = show(name);
    });
    return answer;
}

NameClashes::Answer NameClashes::show(const QString &name)
{
    QList<std::pair<Answer, QString>> choices{{Answer::Rename, text("Rename")},
        {Answer::Replace, text("Replace")}, {Answer::Skip, text("Skip")}, {Answer::Stop, text("Stop")}};
    if (!m_mayReplace)
        choices.removeAt(1);
    Alert alert{.message = text(m_question, {name})};
    for (const auto &[answer, title] : choices)
        alert.buttons.append(title);
    if (m_hasSeveralItems)
        alert.checkBox = text("Apply to all");

    const auto [button, isForAll] = runAlert(QApplication::activeWindow(), alert);
    const Answer answer = choices[button].first;
    if (isForAll || answer == Answer::Stop)
        m_answerToAll = answer;
    return answer;
}
