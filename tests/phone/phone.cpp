// A phone on the cable of the camera library's own driver: it speaks PTP, as far as that takes to list files.
// PHONE is the folder with what is on it. As long as a file "locked" lies there, it shows none of it; with
// one "held", another program uses it.
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <deque>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include <gphoto2/gphoto2-port-info-list.h>
#include <gphoto2/gphoto2-port-result.h>
#include <gphoto2/gphoto2-port.h>

namespace fs = std::filesystem;

namespace {

// What libgphoto2_port 0.12 calls, in its order. No installed header tells it.
struct Operations {
    int (*init)(GPPort *);
    int (*exit)(GPPort *);
    int (*open)(GPPort *);
    int (*close)(GPPort *);
    int (*read)(GPPort *, char *, int);
    int (*readEvent)(GPPort *, char *, int, int);
    int (*write)(GPPort *, const char *, int);
    int (*update)(GPPort *);
    // Stays null, but keeps findDevice at its place: the library knows the functions by position
    // alone.
    void *forSerialPorts[4] = {};
    int (*findDevice)(GPPort *, int, int);
    void *others[11] = {};
};

enum Code {
    GetDeviceInfo = 0x1001,
    OpenSession = 0x1002,
    CloseSession = 0x1003,
    GetStorageIDs = 0x1004,
    GetObjectHandles = 0x1007,
    GetObjectInfo = 0x1008,
    Ok = 0x2001,
    NotSupported = 0x2005,
};

struct Item {
    fs::path path;
    // The number of the folder that holds it, 0 at the top.
    uint32_t folder;
};

// Filled when a session opens. Item i is known to the library as i + 1, which leaves 0 for the
// top.
std::vector<Item> items; // numbered from 1
// Containers still to be read, the data of an operation before its response.
std::deque<std::string> answers;

fs::path phone()
{
    return std::getenv("PHONE");
}

// A folder is added before its content, so right after that the size of the list is the folder's
// own number, which its content then gets as parent.
void readFolder(const fs::path &path, uint32_t number)
{
    for (const auto &entry : fs::directory_iterator(path)) {
        items.push_back({entry.path(), number});
        if (entry.is_directory())
            readFolder(entry.path(), uint32_t(items.size()));
    }
}

// The lowest bytes of the value, at most 4. PTP wants the lowest first, which is how a
// little-endian machine stores them: 0x2001 in 2 bytes becomes 01 20.
std::string number(uint32_t value, size_t size)
{
    return {reinterpret_cast<const char *>(&value), size};
}

// An array in PTP: four bytes for the count, then the values. Two values of 2 bytes take 8 bytes.
std::string list(const std::vector<uint32_t> &values, size_t size)
{
    std::string bytes = number(uint32_t(values.size()), 4);
    for (const uint32_t value : values)
        bytes += number(value, size);
    return bytes;
}

// A string in PTP: one byte for the count of letters including the final zero, then two bytes for
// each. "Phone" becomes a 6 and 12 bytes. Letters are merely widened, which is right for ASCII.
std::string name(const std::string &text)
{
    std::string bytes = number(uint32_t(text.size() + 1), 1);
    for (const char letter : text + '\0')
        bytes += number(uint8_t(letter), 2);
    return bytes;
}

std::string zeros(size_t size)
{
    return std::string(size, '\0');
}

// None where it doesn't know the operation.
std::optional<std::string> answerTo(int operation, const uint32_t *arguments)
{
    switch (operation) {
    case GetDeviceInfo:
        // Zeros stand for empty fields: four bytes are an array without values, one byte is an
        // empty string. The operations listed here must match the cases of this switch, or the
        // library won't ask for them.
        return number(100, 2) + zeros(9)
            + list(
                {GetDeviceInfo, OpenSession, CloseSession, GetStorageIDs, GetObjectHandles, GetObjectInfo}, 2)
            + zeros(4 * 4) + name("Maker") + name("Phone") + zeros(2);
    case OpenSession:
        // A second session would otherwise list everything twice.
        items.clear();
        // Looked at once per session, while GetStorageIDs looks each time. After unlocking, the
        // files appear once a session is opened again.
        if (!fs::exists(phone() / "locked"))
            readFolder(phone(), 0);
        // Known, but without data: write() then queues the response alone.
        return "";
    case CloseSession:
        return "";
    case GetStorageIDs: // an iPhone has this one until its user agrees
        return list({fs::exists(phone() / "locked") ? 0xfeedface : 0x10001}, 4);
    case GetObjectHandles: {
        std::vector<uint32_t> found;
        for (size_t i = 0; i < items.size(); ++i) {
            // The third argument chooses the folder: 0 means all items, and the largest number
            // means the top, whose items have folder 0 here.
            if (arguments[2] == 0 || items[i].folder == (arguments[2] == UINT32_MAX ? 0 : arguments[2]))
                found.push_back(uint32_t(i + 1));
        }
        return list(found, 4);
    }
    case GetObjectInfo: {
        const Item &item = items.at(arguments[0] - 1);
        // The library reads these fields by position: the parent lies at byte 38, after 4 + 2 +
        // 32, and the name at 52. The size is among the zeros.
        return number(0x10001, 4) + number(fs::is_directory(item.path) ? 0x3001 : 0x3000, 2)
            + zeros(2 + 4 + 26) + number(item.folder, 4) + zeros(10) + name(item.path.filename()) + zeros(3);
    }
    default:
        return {};
    }
}

int none(GPPort *)
{
    return GP_OK;
}

int open(GPPort *)
{
    return fs::exists(phone() / "held") ? GP_ERROR_IO_USB_CLAIM : GP_OK;
}

// Containers have a head: their length, kind and code, and the number of the transaction.
int write(GPPort *, const char *bytes, int size)
{
    // Zeros, so that arguments the library leaves out read as 0. The head takes three numbers and
    // the arguments start at the fourth.
    uint32_t command[8] = {};
    std::copy_n(bytes, std::min<size_t>(size_t(size), sizeof command), reinterpret_cast<char *>(command));
    // The second number holds the kind in its lower half and the code in its upper one.
    const int operation = int(command[1] >> 16);
    const auto answer = answerTo(operation, command + 3);
    // Kind 2 is data, and the length includes the head: a list of two handles has 12 bytes, so it
    // says 24. Kind 3 below is the response that ends each operation. Both repeat the
    // transaction's number, by which the library matches them to its command.
    if (answer && !answer->empty())
        answers.push_back(number(uint32_t(answer->size() + 12), 4) + number(2, 2)
            + number(uint32_t(operation), 2) + number(command[2], 4) + *answer);
    answers.push_back(
        number(12, 4) + number(3, 2) + number(answer ? Ok : NotSupported, 2) + number(command[2], 4));
    return size;
}

// Gives at most what fits and keeps the rest for the next call. Two containers never share one
// read.
int read(GPPort *, char *bytes, int size)
{
    if (answers.empty())
        return GP_ERROR_TIMEOUT;
    std::string &answer = answers.front();
    const size_t count = answer.copy(bytes, size_t(size));
    answer.erase(0, count);
    if (answer.empty())
        answers.pop_front();
    return int(count);
}

int readEvent(GPPort *, char *, int, int)
{
    return GP_ERROR_TIMEOUT;
}

int findDevice(GPPort *port, int, int)
{
    // The top bit of an endpoint's address tells the direction: 0x81 and 0x83 lead to the
    // computer, 2 leads to the phone.
    port->settings.usb.inep = 0x81;
    port->settings.usb.outep = 2;
    port->settings.usb.intep = 0x83;
    port->settings.usb.maxpacketsize = 512;
    return GP_OK;
}

} // namespace

// The library finds this function and the two below by name, so they need C linkage.
extern "C" GPPortType gp_port_library_type()
{
    return GP_PORT_USB;
}

extern "C" int gp_port_library_list(GPPortInfoList *ports)
{
    GPPortInfo port;
    gp_port_info_new(&port);
    gp_port_info_set_type(port, GP_PORT_USB);
    gp_port_info_set_name(port, "phone");
    gp_port_info_set_path(port, "usb:phone");
    return gp_port_info_list_append(ports, port);
}

extern "C" Operations *gp_port_library_operations()
{
    // From malloc(), since a C library can't release what new has made.
    auto *operations = static_cast<Operations *>(std::malloc(sizeof(Operations))); // the library frees it
    *operations = {.init = none,
        .exit = none,
        .open = open,
        .close = none,
        .read = read,
        .readEvent = readEvent,
        .write = write,
        .update = none,
        .findDevice = findDevice};
    return operations;
}
