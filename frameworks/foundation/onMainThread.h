#pragma once

#include <functional>

class QObject;

// Queues work for the main thread.
void onMainThread(std::function<void()> work);
// The same, unless the object, which lives there, is gone by then.
void onMainThread(QObject *context, std::function<void()> work);

// Runs work on the main thread and waits for its end; inline when already there. False when the program quits
// before the work has begun. What the work throws is thrown here.
bool onMainThreadAndWait(std::function<void()> work);

// From now on nothing waits for the main thread any more, and nobody who waits already goes on waiting.
void stopWaitingForMainThread();
