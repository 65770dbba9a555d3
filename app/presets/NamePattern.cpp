#include "NamePattern.h"

#include "FilenamePresetsController.h"

NamePattern::NamePattern(const QVariantMap &values)
    : m_format(FilenamePresetsController::formatForPreset(values))
    , m_trimmedWords(values.value("nameTrimTokens").toStringList())
    , m_handler(FilenamePresetsController::handlerForPreset(values))
{
    m_handler.currentDate = QDateTime::currentDateTime();
}

// Of a date that is none, nothing is printed.
bool NamePattern::needsDate() const
{
    RenameScannerHandler with, without;
    with.date = m_handler.currentDate;
    return with.stringWithFormat(m_format) != without.stringWithFormat(m_format);
}

QString NamePattern::next(const std::filesystem::path &file, const QDateTime &date)
{
    m_handler.name = QString::fromStdString(file.stem());
    for (const QString &word : m_trimmedWords)
        m_handler.name.remove(word, Qt::CaseInsensitive);
    m_handler.extension = QString::fromStdString(file.extension()).mid(1);
    m_handler.date = date;
    const QString name = m_handler.stringWithFormat(m_format);
    ++m_handler.counter;
    return name;
}
