#pragma once

#include <filesystem>
#include <vector>

class QWidget;

// To be asked before work that the user has to wait for, and that nothing can stop once a dead disk holds it.
// Takes a few seconds at most, and tells the user when the answer is no.
bool disksAnswer(const std::vector<std::filesystem::path> &files, QWidget *window);
