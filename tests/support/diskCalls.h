#pragma once

#include <atomic>

// Told before each call by which this process asks a disk about a name, or changes what stands there, on the
// thread that makes it: for tests in which something happens at a certain moment. The observer's own calls
// aren't told. None to begin with.
using DiskCallObserver = void (*)(const char *call, const char *file);
extern std::atomic<DiskCallObserver> diskCallObserver;
