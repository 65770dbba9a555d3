#pragma once

#include <functional>

// Does the work on another thread and returns at its end, or throws what it threw. Windows go on drawing.
// Keys and clicks wait, so that they meet the files as the work leaves them.
void waitInBackground(const std::function<void()> &work);
