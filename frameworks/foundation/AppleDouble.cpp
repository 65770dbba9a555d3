#include "AppleDouble.h"

#include <algorithm>
#include <utility>
#include <vector>

#include <QtEndian>

#include "FileReplacement.h"
#include "FinderInfo.h"
#include "fileContents.h"
#include "freeNames.h"
#include "openFiles.h"

namespace fs = std::filesystem;

namespace {

constexpr quint32 magic = 0x00051607;
constexpr quint32 version = 0x00020000;
constexpr quint32 attributesMagic = 0x41545452; // "ATTR"

enum Entry : quint32 { ResourceFork = 2, Info = 9 };

// The attributes follow the Finder info, inside its entry and two bytes on, under a header of their own.
constexpr quint32 attributesOffset = FinderInfo::size + 2;
constexpr quint32 attributesHeaderSize = 36;

constexpr size_t largestAppleDouble = 17 << 20; // a resource fork has 16 MiB at most

constexpr const char *notedPrefix = "org.vosk.vosk.Next/";

struct MalformedAppleDouble { };

// What the names of values start with that are noted for this version of a file. Size and time tell it,
// since memory cards number their files anew.
QByteArray notedPrefixOf(const fs::path &version)
{
    const FileState state = FileState::ofTarget(version).value_or(FileState());
    return notedPrefix + QByteArray::number(quint64(state.size)) + '/'
        + QByteArray::number(qint64(state.contentTime / FileState::second)) + '.'
        + QByteArray::number(qint64(state.contentTime % FileState::second)) + '/';
}

// All numbers have their highest byte first.
template <typename T> T number(const QByteArray &bytes, quint64 at)
{
    if (at + sizeof(T) > quint64(bytes.size()))
        throw MalformedAppleDouble{};
    return qFromBigEndian<T>(bytes.data() + at);
}

QByteArray part(const QByteArray &bytes, quint64 at, quint64 size)
{
    if (at + size > quint64(bytes.size()))
        throw MalformedAppleDouble{};
    return bytes.mid(at, size);
}

// Parts that overlap would together be many times the file.
QByteArray ownPart(const QByteArray &bytes, quint64 at, quint64 size, quint64 &sum)
{
    sum += size;
    if (sum > quint64(bytes.size()))
        throw MalformedAppleDouble{};
    return part(bytes, at, size);
}

template <typename T> void append(QByteArray &bytes, T number)
{
    number = qToBigEndian(number);
    bytes.append(reinterpret_cast<const char *>(&number), sizeof number);
}

// The space that an attribute's name and place take: they start at multiples of four.
quint32 recordSize(quint32 nameSize)
{
    return (11 + nameSize + 3) & ~3u;
}

// Places are counted from the start of the file, where the header stands at the given one.
QByteArray attributeBytes(const std::map<QByteArray, QByteArray> &attributes, quint32 at)
{
    quint32 dataStart = at + attributesHeaderSize;
    for (const auto &[name, value] : attributes)
        dataStart += recordSize(name.size() + 1);
    QByteArray records;
    QByteArray data;
    for (const auto &[name, value] : attributes) {
        append<quint32>(records, dataStart + data.size());
        append<quint32>(records, value.size());
        append<quint16>(records, 0);
        append<quint8>(records, name.size() + 1);
        records += name.leftJustified(recordSize(name.size() + 1) - 11, '\0');
        data += value;
    }

    QByteArray header;
    append<quint32>(header, attributesMagic);
    append<quint32>(header, 0);
    append<quint32>(header, dataStart + data.size());
    append<quint32>(header, dataStart);
    append<quint32>(header, data.size());
    header += QByteArray(14, '\0');
    append<quint16>(header, attributes.size());
    return header + records + data;
}

} // namespace

fs::path AppleDouble::pathFor(const fs::path &file)
{
    std::string path = file;
    return path.insert(path.rfind('/') + 1, "._");
}

fs::path AppleDouble::fileOf(const fs::path &path)
{
    const std::string name = path.filename();
    return name.starts_with("._") ? path.parent_path() / name.substr(2) : fs::path();
}

void AppleDouble::removeOrphan(const fs::path &file)
{
    if (!isTaken(pathFor(file)))
        return; // as a rule, so it has to be quick
    const OpenFolder folder(file.parent_path());
    const fs::path owner = folder / file.filename();
    const fs::path path = pathFor(owner);
    if (isTaken(path) && !isTaken(owner) && AppleDouble(owner).m_senseless.empty())
        unlink(path.c_str());
}

AppleDouble::AppleDouble(const fs::path &file)
{
    const fs::path path = pathFor(file);
    if (!isTaken(path))
        return;
    const auto version = FileState::ofTarget(path);
    try {
        const auto bytes = regularFileContents(path, largestAppleDouble);
        if (!bytes && isTaken(path))
            throw MalformedAppleDouble{};
        if (bytes && !bytes->isEmpty())
            read(*bytes);
        takeNoted(file);
    } catch (const MalformedAppleDouble &) {
        *this = {};
        m_senseless = path;
    }
    m_version = version;
}

void AppleDouble::read(const QByteArray &bytes)
{
    if (number<quint32>(bytes, 0) != magic)
        throw MalformedAppleDouble{};
    bool hasAttributes = false;
    const int count = number<quint16>(bytes, 24);
    quint64 sum = 0;
    for (int i = 0; i < count; ++i) {
        const quint64 at = 26 + 12 * i;
        const auto id = number<quint32>(bytes, at);
        const auto start = number<quint32>(bytes, at + 4);
        const QByteArray content = ownPart(bytes, start, number<quint32>(bytes, at + 8), sum);
        if (id != Info) {
            m_entries[id] = content;
            continue;
        }
        if (const QByteArray info = content.left(FinderInfo::size); !FinderInfo::isEmpty(info))
            attributes[FinderInfo::attribute] = info;
        if (content.size() >= attributesOffset + attributesHeaderSize && !std::exchange(hasAttributes, true))
            readAttributes(bytes, start + attributesOffset);
    }
}

void AppleDouble::readAttributes(const QByteArray &bytes, quint64 at)
{
    if (number<quint32>(bytes, at) != attributesMagic)
        return;
    at += attributesHeaderSize;
    quint64 sum = 0;
    for (int left = number<quint16>(bytes, at - 2); left > 0; --left) {
        const auto start = number<quint32>(bytes, at);
        const auto size = number<quint32>(bytes, at + 4);
        const auto nameSize = number<quint8>(bytes, at + 10); // with its closing zero
        const QByteArray name = part(bytes, at + 11, nameSize);
        attributes[name.left(name.indexOf('\0'))] = ownPart(bytes, start, size, sum);
        at += recordSize(nameSize);
    }
}

void AppleDouble::change(const std::map<QByteArray, QByteArray> &values)
{
    for (const auto &[name, value] : values) {
        if (value.isEmpty())
            attributes.erase(name);
        else
            attributes[name] = value;
    }
}

void AppleDouble::noteForVersion(const fs::path &version, const std::map<QByteArray, QByteArray> &values)
{
    const QByteArray prefix = notedPrefixOf(version);
    for (const auto &[name, value] : values)
        attributes[prefix + name] = value;
}

void AppleDouble::takeNoted(const fs::path &file)
{
    const auto isNoted = [](const auto &attribute) { return attribute.first.startsWith(notedPrefix); };
    if (std::ranges::none_of(attributes, isNoted))
        return;
    const QByteArray prefix = notedPrefixOf(file);
    std::map<QByteArray, QByteArray> values;
    for (const auto &[name, value] : attributes) {
        if (name.startsWith(prefix))
            values[name.mid(prefix.size())] = value;
    }
    std::erase_if(attributes, isNoted);
    change(values);
}

bool AppleDouble::isEmpty() const
{
    const auto saysNothing = [](const auto &attribute) {
        return attribute.first == FinderInfo::attribute && FinderInfo::isEmpty(attribute.second);
    };
    return std::ranges::all_of(attributes, saysNothing)
        && std::ranges::all_of(m_entries, [](const auto &entry) { return entry.second.isEmpty(); });
}

QByteArray AppleDouble::bytes() const
{
    // Other systems find the attributes only where the Finder info stands first and the resource fork second.
    std::vector<std::pair<quint32, QByteArray>> entries{{Info, {}}, {ResourceFork, {}}};
    for (const auto &[id, content] : m_entries) {
        if (id == ResourceFork)
            entries[1].second = content;
        else
            entries.emplace_back(id, content);
    }
    quint32 start = 26 + 12 * entries.size();
    auto others = attributes;
    const auto info = others.extract(FinderInfo::attribute);
    entries[0].second = (info ? info.mapped() : QByteArray()).leftJustified(attributesOffset, '\0', true)
        + attributeBytes(others, start + attributesOffset);

    QByteArray result;
    append<quint32>(result, magic);
    append<quint32>(result, version);
    result += "Mac OS X        ";
    append<quint16>(result, entries.size());
    for (const auto &[id, content] : entries) {
        append<quint32>(result, id);
        append<quint32>(result, start);
        append<quint32>(result, content.size());
        start += content.size();
    }
    for (const auto &[id, content] : entries)
        result += content;
    return result;
}

void AppleDouble::save(const fs::path &file) const
{
    const fs::path path = pathFor(file);
    if (path == m_senseless)
        throw fs::filesystem_error(
            "Can't understand the attributes", path, make_error_code(std::errc::bad_message));
    if (isEmpty()) {
        if (isTaken(path))
            fs::remove(path);
        return;
    }
    FileReplacement replacement(path);
    replacement.write(bytes());
    replacement.replace();
}

bool AppleDouble::update(const fs::path &file) const
{
    const fs::path path = pathFor(file);
    if (isEmpty() || path == m_senseless) {
        if (FileState::ofTarget(path) != m_version)
            return false;
        save(file);
        return true;
    }
    FileReplacement replacement(path);
    replacement.write(bytes());
    return m_version ? replacement.replaceVersion(*m_version) : replacement.takeFreePlace();
}
