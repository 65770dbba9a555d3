#pragma once

#include "PresetsController.h"
#include "RenameScannerHandler.h"

// Presets that name files. Their values are a row of tokens and texts, and options for what the tokens print.
class FilenamePresetsController : public PresetsController {
public:
    FilenamePresetsController()
        : FilenamePresetsController("Filename Presets")
    {
    }

    // What a token stands for. Stored presets have these numbers.
    enum class Token {
        Name = 1,
        CustomName,
        Separator,
        Counter,
        Slash,
        Extension,
        ImageDate = 10,
        ImageTime,
        ImageDay,
        ImageMonth,
        ImageYear,
        ImageHour,
        ImageMinute,
        ImageSecond,
        CurrentDate = 20,
        CurrentDay = 22,
        CurrentMonth,
        CurrentYear,
        CurrentHour,
        CurrentMinute,
        CurrentSecond
    };
    static QVariantMap token(Token kind);

    // The pattern for the names, and what it takes to print them but the file's own name and dates.
    static QString formatForPreset(const QVariantMap &values);
    static RenameScannerHandler handlerForPreset(const QVariantMap &values);
    static QString separatorFromTag(int tag);

protected:
    using PresetsController::PresetsController;
    void check(const QVariantMap &preset) const override;
};

// Presets that name the subfolders of an import.
class FolderPresetsController : public FilenamePresetsController {
public:
    FolderPresetsController()
        : FilenamePresetsController("Folder Presets")
    {
    }
};
