#pragma once

#include <filesystem>

// Tells the user that the last run crashed, before anything is opened that may have caused it.
namespace crashWindow {

// When the cause is known. It will not be read again, so all else may be opened.
void tellOfFile(const std::filesystem::path &file);
// At a start with files, which the user has just chosen.
void tell();
// At a start without. False when the browser is to open without a folder.
bool mayReopenFolders();

} // namespace crashWindow
