#pragma once

#include <filesystem>
#include <vector>

#include <QIcon>
#include <QList>
#include <QString>

// What other programs of the desktop do with files. What can't be opened throws std::runtime_error.
namespace Workspace {

using Paths = std::vector<std::filesystem::path>;

struct Application {
    QString name;
    QIcon icon;
    std::filesystem::path path; // its desktop file
};
// Those that open the file, by name.
QList<Application> applicationsFor(const std::filesystem::path &file);
QList<Application> applicationsForType(const char *mimeType);
// Without a name when it is gone.
Application applicationAt(const std::filesystem::path &path);

void open(const Paths &files, const std::filesystem::path &application); // all together
void open(const Paths &files); // each in the program that the user prefers for it
void reveal(const Paths &files); // selected in the file manager

// To those that file dialogs and launchers offer again. Takes a while where there are thousands, so it is
// safe to use from any thread. Of the files that only this program has opened, the last few hundred stay.
void addToRecentFiles(const std::filesystem::path &file);

// False when something is missing.
bool onSameVolume(const Paths &files, const std::filesystem::path &folder);

} // namespace Workspace
