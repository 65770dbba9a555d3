#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

class IVImage;

// How files and folders come into a window, wherever they are from.
namespace opening {

// What the program was started with, or a later start of it: folders go to the browser, files to a viewer.
// Without any, the last window comes to the front, or a browser opens.
void openAll(const std::vector<std::string> &paths);

// False when there is no such file or folder.
bool openFileOrDirectory(const std::filesystem::path &path);
// Asks for a file or folder.
void open();

// With the folders that the settings say.
void newBrowser();
void showInBrowser(const std::shared_ptr<IVImage> &image);

} // namespace opening
