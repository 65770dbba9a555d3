#include "FilenamePresetsController.h"

#include <array>
#include <stdexcept>

#include <QHash>
#include <QRegularExpression>

#include "text.h"

namespace {

using Token = FilenamePresetsController::Token;

struct TokenKind {
    const char *displayName;
    const char *format;
};

// The formats of whole dates depend on the preset.
const QHash<Token, TokenKind> tokenKinds{
    {Token::Name, {"Name", "%n"}},
    {Token::CustomName, {"Custom Name", "%N"}},
    {Token::Separator, {"Separator", "%T"}},
    {Token::Counter, {"Counter", "%c"}},
    {Token::Slash, {"New Folder", "%/"}},
    {Token::Extension, {"Extension", "%E"}},
    {Token::ImageDate, {"Date", ""}},
    {Token::ImageTime, {"Time", "%H%T%M%T%S"}},
    {Token::ImageDay, {"Day", "%d"}},
    {Token::ImageMonth, {"Month", "%m"}},
    {Token::ImageYear, {"Year", "%Y"}},
    {Token::ImageHour, {"Hour", "%H"}},
    {Token::ImageMinute, {"Minute", "%M"}},
    {Token::ImageSecond, {"Second", "%S"}},
    {Token::CurrentDate, {"Today", ""}},
    {Token::CurrentDay, {"Today’s Day", "%g"}},
    {Token::CurrentMonth, {"Today’s Month", "%G"}},
    {Token::CurrentYear, {"Today’s Year", "%A"}},
    {Token::CurrentHour, {"Present Hour", "%i"}},
    {Token::CurrentMinute, {"Present Minute", "%o"}},
    {Token::CurrentSecond, {"Present Second", "%s"}},
};

const std::array<QString, 6> imageDates{"%Y%m%d", "%y%m%d", "%m%d%Y", "%m%d%y", "%m%d", "%d%m"};
const std::array<QString, 5> currentDates{"%A%G%g", "%a%G%g", "%G%g%A", "%G%g%a", "%G%g"};

// The first one for a choice that isn't there.
QString chosen(const auto &formats, const QVariant &choice)
{
    const uint index = choice.toUInt();
    return formats[index < formats.size() ? index : 0];
}

// Texts stand for themselves, but for the codes that have no token: stored presets may have them.
QString formatOfText(QString text)
{
    static const QRegularExpression plainPercent("%[%aIjwxXy](*SKIP)(*FAIL)|%");
    return text.replace(plainPercent, "%%");
}

QString formatOf(const QVariant &part, const QVariant &dateFormatType)
{
    if (part.typeId() == QMetaType::QString)
        return formatOfText(part.toString());
    const QVariantMap token = part.toMap();
    switch (Token(token.value("tag").toInt())) {
    case Token::ImageDate:
        return chosen(imageDates, dateFormatType);
    case Token::CurrentDate:
        return chosen(currentDates, dateFormatType);
    default:
        return token.value("format").toString();
    }
}

} // namespace

QVariantMap FilenamePresetsController::token(Token kind)
{
    const TokenKind &known = tokenKinds[kind];
    return {{"displayName", text(known.displayName)}, {"format", known.format}, {"tag", qint64(kind)}};
}

QString FilenamePresetsController::formatForPreset(const QVariantMap &values)
{
    QString format;
    for (const QVariant &part : values.value("tokens").toList())
        format += formatOf(part, values.value("dateFormatType"));
    return format;
}

RenameScannerHandler FilenamePresetsController::handlerForPreset(const QVariantMap &values)
{
    RenameScannerHandler handler;
    handler.customName = values.value("customName").toString();
    handler.separator = separatorFromTag(values.value("separator").toInt());
    handler.counter = values.value("counterStartingAt").toLongLong();
    handler.counterDigits = values.value("numberOfDigits").toInt();
    return handler;
}

// No file takes such a name, and windows would lay out and print all of it.
void FilenamePresetsController::check(const QVariantMap &preset) const
{
    constexpr qsizetype longest = 1000; // parts, and characters
    const QVariantMap values = preset.value(valuesKey()).toMap();
    if (values.value("tokens").toList().size() > longest || formatForPreset(values).size() > longest)
        throw std::invalid_argument(
            text("One of these presets makes names that are too long.").toStdString());
}

QString FilenamePresetsController::separatorFromTag(int tag)
{
    constexpr const char *separators[] = {"-", "_", " "};
    return tag >= 0 && tag <= 2 ? separators[tag] : "";
}
