#pragma once

#include "FileTransfer.h"

#include <mutex>
#include <stop_token>

#include <QStringList>

// Asks the user what to do with items whose names are taken, once for all of a task if they like.
class NameClashes {
public:
    enum class Answer { Rename, Replace, Skip, Stop };

    // What is asked about a name, %1. Moving never replaces.
    NameClashes(const QString &question, bool mayReplace, bool hasSeveralItems);

    // Waits for the user, on any thread. Questions come one after the other, and none after Stop. Where there
    // is no trash, the user is told that what is replaced is gone for good.
    Answer ask(const FileTransfer::Clash &clash, bool hasTrash, const std::stop_token &stop);
    // Where replacing does something else than usual.
    Answer askWithWarning(
        const FileTransfer::Clash &clash, const QString &warning, const std::stop_token &stop);

private:
    Answer show(const FileTransfer::Clash &clash, const QString &warning);

    const QString m_question;
    const bool m_mayReplace;
    const bool m_hasSeveralItems;
    std::mutex m_asking;
    std::optional<Answer> m_answerToAll;
    QStringList m_replacesAllDespite; // warnings: who agrees to replace files hasn't spoken of folders
};
