#pragma once

#include <optional>
#include <span>

#include "AppInstance.h"

// What a start of the program is to open: files and folders, or with "--open-clipboard" the path that the
// user has copied as text. None when there is no such text.
std::optional<AppInstance::Message> messageOfCommandLine(std::span<char *const> arguments);
