#include "documentMessages.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

#include <sys/socket.h>

namespace KXImageIO {

namespace {

constexpr size_t mostFiles = 2;

// A message with room for the files beside it.
struct Envelope {
    Envelope(void *message, size_t size, size_t files)
        : content{message, size}
    {
        header.msg_iov = &content;
        header.msg_iovlen = 1;
        if (files > 0) {
            header.msg_control = room;
            header.msg_controllen = CMSG_SPACE(files * sizeof(int));
        }
    }

    iovec content;
    alignas(cmsghdr) char room[CMSG_SPACE(mostFiles * sizeof(int))] = {};
    msghdr header = {};
};

} // namespace

bool sendMessage(int socket, const void *message, size_t size, std::span<const int> files)
{
    Envelope envelope(const_cast<void *>(message), size, files.size());
    if (!files.empty()) {
        cmsghdr *const list = CMSG_FIRSTHDR(&envelope.header);
        list->cmsg_level = SOL_SOCKET;
        list->cmsg_type = SCM_RIGHTS;
        list->cmsg_len = CMSG_LEN(files.size_bytes());
        std::memcpy(CMSG_DATA(list), files.data(), files.size_bytes());
    }
    ssize_t count = 0;
    while ((count = sendmsg(socket, &envelope.header, MSG_NOSIGNAL)) < 0 && errno == EINTR) { }
    return count == ssize_t(size);
}

bool receiveMessage(int socket, void *message, size_t size, std::span<int> files)
{
    std::ranges::fill(files, -1);
    for (auto *place = static_cast<char *>(message); size > 0;) {
        Envelope envelope(place, size, files.size());
        const ssize_t count = recvmsg(socket, &envelope.header, MSG_CMSG_CLOEXEC);
        if (count < 0 && errno == EINTR)
            continue;
        if (count <= 0)
            return false;
        const cmsghdr *const list = CMSG_FIRSTHDR(&envelope.header);
        if (list && list->cmsg_len == CMSG_LEN(files.size_bytes()))
            std::memcpy(files.data(), CMSG_DATA(list), files.size_bytes());
        place += count;
        size -= size_t(count);
    }
    return true;
}

} // namespace KXImageIO
