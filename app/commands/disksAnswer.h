#pragma once

#include <filesystem>
#include <functional>
#include <vector>

class DiskQueues;
class QWidget;

// To be asked before work that the user has to wait for. Takes a few seconds at most, and tells the user when
// the answer is no.
bool disksAnswer(const std::vector<std::filesystem::path> &files, QWidget *window);

// The question itself: all disks are the first of the queues.
inline constexpr int allDisks = 0;
void askDisks(DiskQueues &questions, const std::vector<std::filesystem::path> &files);

// Windows go on drawing until this is true. Keys and clicks wait, Delete is dropped, and new steps of undo
// wait as well. Also returns when the program ends.
void drawUntil(const std::function<bool()> &isOver);
