#include "NamePattern.h"

#include "FilenamePresetsController.h"

NamePattern::NamePattern(const QVariantMap &values)
    : m_format(FilenamePresetsController::formatForPreset(values))
    , m_trimmedWords(values.value("nameTrimTokens").toStringList())
    , m_handler(FilenamePresetsController::handlerForPreset(values))
{
    m_handler.currentDate = QDateTime::currentDateTime();
}

// Of a value that is none, nothing is printed.
bool NamePattern::prints(const RenameScannerHandler &values) const
{
    return values.stringWithFormat(m_format) != RenameScannerHandler().stringWithFormat(m_format);
}

bool NamePattern::needsDate() const
{
    RenameScannerHandler date;
    date.date = m_handler.currentDate;
    return prints(date);
}

bool NamePattern::usesCustomName() const
{
    RenameScannerHandler name;
    name.customName = "x";
    return prints(name);
}

bool NamePattern::lacksCustomName() const
{
    return usesCustomName() && m_handler.customName.trimmed().isEmpty();
}

bool NamePattern::countsFiles() const
{
    RenameScannerHandler second;
    ++second.counter;
    return prints(second);
}

QString NamePattern::name(const std::filesystem::path &file, const QDateTime &date, qint64 number) const
{
    RenameScannerHandler values = m_handler;
    values.name = QString::fromStdString(file.stem());
    for (const QString &word : m_trimmedWords)
        values.name.remove(word, Qt::CaseInsensitive);
    values.extension = QString::fromStdString(file.extension()).mid(1);
    values.date = date;
    values.counter += number;
    return values.stringWithFormat(m_format);
}
