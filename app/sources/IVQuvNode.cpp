#include "IVQuvNode.h"

#include "CommandMenu.h"
#include "IVDirectoryRoot.h"
#include "SQLiteDatabase.h"
#include "failureReason.h"
#include "icon.h"
#include "text.h"

#include <QCryptographicHash>

namespace fs = std::filesystem;

namespace {

// One plain part of a path, whatever the library calls an album.
fs::path pathOfAlbum(const fs::path &library, const std::string &identifier)
{
    return library / ("album-" + QByteArray::fromStdString(identifier).toPercentEncoding().toStdString());
}

// Libraries of one name in different places differ.
fs::path pathOfLibrary(const fs::path &heading, const PhotoLibrary &library)
{
    const QByteArray hash =
        QCryptographicHash::hash(QByteArray::fromStdString(library.dataFile()), QCryptographicHash::Sha1);
    return heading / std::to_string(hash.first(8).toHex().toULongLong(nullptr, 16)) / library.path().stem();
}

} // namespace

IVQuvNode::IVQuvNode(IVDirectoryRoot &root, fs::path library, const std::string &identifier, QString name)
    : IVListDirectory(root)
    , m_library(std::move(library))
    , m_path(identifier.empty() ? m_library : pathOfAlbum(m_library, identifier))
    , m_name(std::move(name))
{
}

QIcon IVQuvNode::icon() const
{
    return ::icon(listedDirectories().isEmpty() ? "folder_pictures" : "folder");
}

void IVQuvNode::fillMenu(CommandMenu &menu, const SidebarRequest &)
{
    menu.addCommand("refreshViews");
}

int IVQuvNode::missingFiles() const
{
    return state() == State::Complete && hasAlbum() ? int(m_albumFiles->size()) - int(images().size()) : 0;
}

void IVQuvNode::setAlbum(const LibraryAlbum &album)
{
    std::map<fs::path, std::shared_ptr<IVQuvNode>> before;
    for (const auto &row : listedDirectories())
        before[row->path()] = std::static_pointer_cast<IVQuvNode>(row);
    DirectoryList rows;
    for (const LibraryAlbum &child : album.albums) {
        if (child.identifier.empty())
            continue;
        const auto known = before.extract(pathOfAlbum(m_library, child.identifier));
        const auto row = known ? known.mapped()
                               : std::make_shared<IVQuvNode>(root(), m_library, child.identifier, child.name);
        row->setAlbum(child);
        rows.append(row);
    }
    for (const auto &[path, gone] : before)
        gone->forgetPictures();
    setDirectories(rows);
    if (std::exchange(m_name, album.name) != album.name)
        Q_EMIT renamed(m_path);
    m_albumFiles = album.files;
    setFiles(album.files);
}

void IVQuvNode::forgetPictures()
{
    setAlbum({{}, m_name, {}});
}

void IVQuvNode::scanBegan()
{
    IVListDirectory::scanBegan();
    if (m_albumFiles)
        setFiles(*m_albumFiles);
}

void IVQuvNode::describe(FolderReader::Task &task)
{
    IVListDirectory::describe(task);
    task.prepare = &IVImage::setIsInReadOnlyLibrary;
}

// ---- The library

LibraryDirectory::LibraryDirectory(IVDirectoryRoot &root, const fs::path &heading, PhotoLibrary library)
    : IVQuvNode(root, pathOfLibrary(heading, library), {}, library.name())
    , m_photoLibrary(std::move(library))
{
}

QIcon LibraryDirectory::icon() const
{
    return ::icon("library");
}

void LibraryDirectory::fillMenu(CommandMenu &menu, const SidebarRequest &request)
{
    menu.addAction(text("Disconnect Library"), this, disconnectLibrary);
    menu.addSeparator();
    IVQuvNode::fillMenu(menu, request);
}

void LibraryDirectory::refresh()
{
    if (isScanned() || wantsDirectories() || hasDirectoryList())
        readLibrary();
}

void LibraryDirectory::scanBegan()
{
    IVQuvNode::scanBegan();
    if (!hasAlbum())
        readLibrary();
}

void LibraryDirectory::readLibrary()
{
    if (std::exchange(m_isReadingLibrary, true))
        return;
    root().ask(
        m_photoLibrary.dataFile(), this, [library = m_photoLibrary] { return LibraryReading::of(library); },
        [this](const LibraryReading &reading) {
            m_isReadingLibrary = false;
            m_failure = reading.failure;
            if (reading.top)
                return setAlbum(*reading.top);
            qWarning("%s can't be read: %s", m_photoLibrary.dataFile().c_str(), qPrintable(reading.failure));
            setDirectories(DirectoryList(listedDirectories())); // what was known stays
            if (isScanned())
                setState(State::Unreadable);
        });
}

LibraryReading LibraryReading::of(const PhotoLibrary &library)
{
    try {
        return {std::make_shared<const LibraryAlbum>(library.read()), {}};
    } catch (const SQLiteError &error) { // which speaks of tables
        qWarning("%s: %s", library.dataFile().c_str(), error.what());
        return {nullptr, text("Its list of pictures is damaged, or of a version that Vosk doesn't know.")};
    } catch (const std::exception &error) {
        return {nullptr, failureReason(error)};
    }
}
