#pragma once

#include <cerrno>
#include <cstdint>
#include <initializer_list>
#include <utility>

#include <fcntl.h>
#include <linux/landlock.h>
#include <seccomp.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

// The bounds of a decoder, which its codec doesn't know. Who runs into those of memory and time is ended,
// which is no crash.

// A file may take its decoder over. As far as the kernel can, that one changes no files and reaches nobody
// but the program: it keeps what it has open, and may read. Threads that run already keep their rights.
inline void giveUpRights()
{
    prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0);

    constexpr uint64_t mayRead =
        LANDLOCK_ACCESS_FS_EXECUTE | LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_READ_DIR;
    constexpr uint64_t all = LANDLOCK_ACCESS_FS_MAKE_SYM * 2 - 1; // that the first version knew
    landlock_ruleset_attr denied{};
    denied.handled_access_fs = all & ~mayRead;
    const auto rules = int(syscall(SYS_landlock_create_ruleset, &denied, sizeof denied, 0));
    if (rules >= 0) {
        syscall(SYS_landlock_restrict_self, rules, 0);
        close(rules);
    }

    const scmp_filter_ctx filter = seccomp_init(SCMP_ACT_ALLOW);
    for (const int call : {SCMP_SYS(socket), SCMP_SYS(io_uring_setup), SCMP_SYS(truncate)})
        seccomp_rule_add(filter, SCMP_ACT_ERRNO(EACCES), call, 0);
    // Even who opens a file to read may empty it. Of openat2, no filter sees the flags.
    for (const auto &[call, flags] : {std::pair(SCMP_SYS(open), 1u), {SCMP_SYS(openat), 2u}}) {
        seccomp_rule_add(filter, SCMP_ACT_ERRNO(EACCES), call, 1,
            scmp_arg_cmp{flags, SCMP_CMP_MASKED_EQ, O_TRUNC, O_TRUNC});
    }
    seccomp_rule_add(filter, SCMP_ACT_ERRNO(ENOSYS), SCMP_SYS(openat2), 0);
    seccomp_load(filter);
    seccomp_release(filter);
}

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
