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
