#pragma once

#include "KXFSRef.h"

class QWidget;

// Answers the path of an untitled folder, for the user to name; empty when that failed. Undo removes it.
std::filesystem::path makeNewFolder(const std::filesystem::path &parent, QWidget *window);

// For the undo of what made it. It stays when it holds something by then.
void removeNewFolder(const KXFSRef &folder);
