#include "RenameScannerHandler.h"

#include <QHash>
#include <QRegularExpression>

#include "text.h"

namespace {

// Letters that print a part of a date.
const QHash<QString, QString> imageDateFormats{{"d", "dd"}, {"m", "MM"}, {"y", "yy"}, {"Y", "yyyy"},
    {"H", "HH"}, {"M", "mm"}, {"S", "ss"}, {"x", "yyyy/MM/dd"}, {"X", "HH:mm:ss"}};
const QHash<QString, QString> currentDateFormats{
    {"g", "dd"}, {"G", "MM"}, {"a", "yy"}, {"A", "yyyy"}, {"i", "HH"}, {"o", "mm"}, {"s", "ss"}};

QString number(int value, int digits)
{
    return QString::number(value).rightJustified(digits, '0');
}

// Noon and midnight are 12 and 0.
QString twelveHours(const QTime &time)
{
    return number(time.hour() > 12 ? time.hour() - 12 : time.hour(), 2);
}

// From 1 for Sunday.
QString weekday(const QDate &date)
{
    return number(date.dayOfWeek() % 7 + 1, 1);
}

} // namespace

QString RenameScannerHandler::stringWithFormat(const QString &pattern) const
{
    // Nothing is given back, so that a "%0" at the end is no specifier.
    static const QRegularExpression specifier(
        "%[ #+0-]*+[0-9]*+\\.?+[0-9]*+[hl]?+(.)", QRegularExpression::DotMatchesEverythingOption);
    QString result;
    qsizetype end = 0;
    for (const QRegularExpressionMatch &match : specifier.globalMatch(pattern)) {
        result += pattern.mid(end, match.capturedStart() - end) + textFor(match.captured(1));
        end = match.capturedEnd();
    }
    return result + pattern.mid(end);
}

QString RenameScannerHandler::textFor(const QString &specifier) const
{
    if (const auto format = imageDateFormats.find(specifier); format != imageDateFormats.end())
        return date.toString(*format);
    if (const auto format = currentDateFormats.find(specifier); format != currentDateFormats.end())
        return currentDate.toString(*format);

    switch (specifier[0].unicode()) {
    case 'n':
        return name;
    case 'N':
        return customName;
    case 'E':
        return extension;
    case 'T':
        return separator;
    case 'c':
        return counterText();
    case 'I':
        return date.isValid() ? twelveHours(date.time()) : QString();
    case 'j':
        return date.isValid() ? number(date.date().dayOfYear(), 3) : QString();
    case 'w':
        return date.isValid() ? weekday(date.date()) : QString();
    }
    return specifier;
}

QString RenameScannerHandler::counterText() const
{
    return QString::asprintf("%0*lld", std::clamp(counterDigits, 0, 18), counter);
}

std::filesystem::path relativePath(const QString &name)
{
    std::filesystem::path path;
    for (const QString &part : name.split('/', Qt::SkipEmptyParts)) {
        if (part == "." || part == ".." || part.contains(QChar(0)))
            throw std::invalid_argument(text("“%1” is no name for a file.", {name}).toStdString());
        path /= part.toStdString();
    }
    if (path.empty())
        throw std::invalid_argument(text("A file needs a name.").toStdString());
    return path;
}
