#include "RenameNote.h"

#include "programFolders.h"

#include <algorithm>
#include <map>
#include <optional>

#include <QDataStream>
#include <QIODevice>

namespace fs = std::filesystem;

namespace {

fs::path notesFolder()
{
    return programFolders::data() / "renames";
}

fs::path readPath(QDataStream &stream)
{
    QByteArray path;
    stream >> path;
    return path.toStdString();
}

struct Job {
    RenameNote::Files files;
    std::multimap<fs::path, fs::path> places; // by where the files were at first
};

// On a memory card, pictures of a burst may look the same. So the places are as few as can be, and the file's
// own number counts most.
std::optional<fs::path> placeOf(const RenameNote::File &file, const Job &job)
{
    std::vector<fs::path> places{file.wanted, file.now};
    for (auto [place, end] = job.places.equal_range(file.now); place != end; ++place)
        places.push_back(place->second);
    const auto hasItsNumber = [&](const fs::path &path) {
        const auto found = FileState::read(path);
        return found && found->identity.birthTime && found->identity.birthTime == file.mark.identity.birthTime
            && found->identity.inode == file.mark.identity.inode;
    };
    auto place = std::ranges::find_if(places, hasItsNumber);
    if (place == places.end())
        place = std::ranges::find_if(places, [&](const fs::path &path) { return file.mark.isAt(path); });
    return place == places.end() ? std::nullopt : std::optional(*place);
}

Job jobOf(const QByteArray &text)
{
    Job job;
    QDataStream stream(text);
    quint32 count = 0;
    for (stream >> count; count > 0 && stream.status() == QDataStream::Ok; --count) {
        RenameNote::File file{readPath(stream), readPath(stream), readPath(stream), {}};
        stream >> file.mark;
        job.files.push_back(file);
    }
    if (stream.status() != QDataStream::Ok)
        return {};
    while (!stream.atEnd()) {
        const fs::path first = readPath(stream);
        job.places.emplace(first, readPath(stream));
    }
    return job;
}

} // namespace

RenameNote::RenameNote(const Files &files)
    : m_note(WorkNote::inFolder(notesFolder()))
{
    QByteArray text;
    QDataStream stream(&text, QIODevice::WriteOnly);
    stream << quint32(files.size());
    for (const File &file : files) {
        for (const Path &path : {file.before, file.now, file.wanted})
            stream << QByteArray::fromStdString(path);
        stream << file.mark;
    }
    m_note.write(text);
}

void RenameNote::addPlace(const Path &first, const Path &place) const
{
    QByteArray text;
    QDataStream stream(&text, QIODevice::WriteOnly);
    stream << QByteArray::fromStdString(first) << QByteArray::fromStdString(place);
    m_note.append(text);
}

void RenameNote::takeUpAll(const std::function<void(const Files &files)> &takeUp)
{
    WorkNote::takeUpAll(notesFolder(), [&](const WorkNote &, const QByteArray &text) {
        const Job job = jobOf(text);
        if (job.files.empty())
            return true;
        Files found;
        for (const File &file : job.files) {
            if (const auto place = placeOf(file, job))
                found.push_back({file.before, *place, file.wanted, file.mark});
        }
        if (std::ranges::any_of(found, &File::isRenamed))
            takeUp(found);
        return !found.empty();
    });
}
