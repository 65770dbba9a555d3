#pragma once

#include <filesystem>

#include <QFile>
#include <QStandardPaths>

// One of the user's usual folders. It need not exist.
inline std::filesystem::path systemFolder(QStandardPaths::StandardLocation location)
{
    return QFile::encodeName(QStandardPaths::writableLocation(location)).toStdString();
}
