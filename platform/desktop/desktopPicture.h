#pragma once

#include <filesystem>
#include <functional>

#include <QString>

// Asks the desktop to show a file as its background. The desktop may ask the user first. A failure is told on
// the main thread.
void setDesktopPicture(
    const std::filesystem::path &file, const std::function<void(const QString &reason)> &failed);
