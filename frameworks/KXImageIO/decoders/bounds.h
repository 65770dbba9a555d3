#pragma once

#include <sys/prctl.h>
#include <sys/resource.h>

// The bounds of a decoder, which its codec doesn't know. Who runs into them is ended, which is no crash.

inline void limitMemory(rlim_t bytes)
{
    prctl(PR_SET_DUMPABLE, 0);
    const rlimit limit{bytes, RLIM_INFINITY};
    setrlimit(RLIMIT_DATA, &limit);
}

// From now on.
inline void limitTime(rlim_t seconds)
{
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    const auto before = rlim_t(used.ru_utime.tv_sec + used.ru_stime.tv_sec + 1);
    const rlimit limit{before + seconds, RLIM_INFINITY};
    setrlimit(RLIMIT_CPU, &limit);
}
