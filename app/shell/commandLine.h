#pragma once

#include <filesystem>
#include <optional>
#include <span>

#include <QString>

#include "AppInstance.h"

// What "--help" and "--version" answer, which needs no display. Empty when neither is asked.
QString answerToCommandLine(std::span<char *const> arguments);

// What a start of the program is to open: files and folders, by path or URL, the end of a sign-in, or with
// "--open-clipboard" the path that the user has copied as text. None when there is no such text or an option
// is unknown, which it says on standard error.
std::optional<AppInstance::Message> messageOfCommandLine(std::span<char *const> arguments);

// The file or path that the user has copied. Empty without one, and under Wayland while no window of the
// program has the keyboard.
std::filesystem::path copiedPath();

// Names the missing ones on standard error.
bool checkFilesExist(const AppInstance::Message &message);
