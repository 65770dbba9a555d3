#include "diskCalls.h"

#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <utility>

#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <sys/xattr.h>

std::atomic<DiskCallObserver> diskCallObserver = nullptr;

namespace {

void tell(const char *call, const char *file)
{
    static thread_local bool isTelling = false;
    const DiskCallObserver observer = diskCallObserver;
    if (!observer || std::exchange(isTelling, true))
        return;
    const int error = errno;
    observer(call, file);
    errno = error;
    isTelling = false;
}

// What these functions take the place of: the system library's, or a sanitizer's.
template <typename Function> Function *replaced(const char *name)
{
    return reinterpret_cast<Function *>(dlsym(RTLD_NEXT, name));
}

} // namespace

extern "C" {

int stat(const char *file, struct stat *status) noexcept
{
    static const auto system = replaced<int(const char *, struct stat *)>("stat");
    tell("stat", file);
    return system(file, status);
}

int lstat(const char *file, struct stat *status) noexcept
{
    static const auto system = replaced<int(const char *, struct stat *)>("lstat");
    tell("lstat", file);
    return system(file, status);
}

int statx(int folder, const char *file, int flags, unsigned mask, struct statx *status) noexcept
{
    static const auto system = replaced<int(int, const char *, int, unsigned, struct statx *)>("statx");
    tell("statx", file);
    return system(folder, file, flags, mask, status);
}

int open(const char *file, int flags, ...)
{
    static const auto system = replaced<int(const char *, int, ...)>("open");
    mode_t mode = 0;
    if (__OPEN_NEEDS_MODE(flags)) {
        va_list arguments;
        va_start(arguments, flags);
        mode = va_arg(arguments, mode_t);
        va_end(arguments);
    }
    tell("open", file);
    return system(file, flags, mode);
}

DIR *opendir(const char *folder)
{
    static const auto system = replaced<DIR *(const char *)>("opendir");
    tell("opendir", folder);
    return system(folder);
}

int inotify_add_watch(int notifier, const char *file, uint32_t mask) noexcept
{
    static const auto system = replaced<int(int, const char *, uint32_t)>("inotify_add_watch");
    tell("inotify_add_watch", file);
    return system(notifier, file, mask);
}

int rename(const char *from, const char *to) noexcept
{
    static const auto system = replaced<int(const char *, const char *)>("rename");
    tell("rename", to);
    return system(from, to);
}

int renameat2(int folder, const char *from, int newFolder, const char *to, unsigned flags) noexcept
{
    static const auto system = replaced<int(int, const char *, int, const char *, unsigned)>("renameat2");
    tell("renameat2", to);
    return system(folder, from, newFolder, to, flags);
}

ssize_t listxattr(const char *file, char *names, size_t size) noexcept
{
    static const auto system = replaced<ssize_t(const char *, char *, size_t)>("listxattr");
    tell("listxattr", file);
    return system(file, names, size);
}

ssize_t getxattr(const char *file, const char *name, void *value, size_t size) noexcept
{
    static const auto system = replaced<ssize_t(const char *, const char *, void *, size_t)>("getxattr");
    tell("getxattr", file);
    return system(file, name, value, size);
}

int setxattr(const char *file, const char *name, const void *value, size_t size, int flags) noexcept
{
    static const auto system =
        replaced<int(const char *, const char *, const void *, size_t, int)>("setxattr");
    tell("setxattr", file);
    return system(file, name, value, size, flags);
}

int removexattr(const char *file, const char *name) noexcept
{
    static const auto system = replaced<int(const char *, const char *)>("removexattr");
    tell("removexattr", file);
    return system(file, name);
}

} // extern "C"
