#pragma once

#include <mutex>
#include <optional>
#include <stop_token>

#include <QString>

// Asks the user what to do with items whose names are taken, once for all of a task if they like.
class NameClashes {
public:
    enum class Answer { Rename, Replace, Skip, Stop };

    // What is asked about a name, %1. Moving never replaces.
    NameClashes(const QString &question, bool mayReplace, bool hasSeveralItems);

    // Waits for the user, on any thread. Questions come one after the other, and none after Stop.
    Answer ask(const QString &name, const std::stop_token &stop);

private:
    Answer show(const QString &name);

    const QString m_question;
    const bool m_mayReplace;
    const bool m_hasSeveralItems;
    std::mutex m_asking;
    std::optional<Answer> m_answerToAll;
};
