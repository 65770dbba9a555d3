#include "IVQuvLibraries.h"

#include "BrowserPrefs.h"
#include "CommandMenu.h"
#include "IVDirectoryRoot.h"
#include "IVQuvNode.h"
#include "alert.h"
#include "fileDialogs.h"
#include "isInside.h"
#include "systemFolder.h"
#include "text.h"

#include <QFile>
#include <QFileDialog>

namespace fs = std::filesystem;

namespace {

fs::path mediaSourceOf(const QVariant &parser)
{
    return storedPath::read(parser.toMap().value("mediaSource"));
}

void refuseLibrary(const fs::path &library, const QString &reason, QWidget *window)
{
    alert(window, text("“%1” can't be connected.", {QString::fromStdString(library.filename())}), reason);
}

} // namespace

std::shared_ptr<IVQuvLibraries> IVQuvLibraries::libraries(IVDirectoryRoot &root)
{
    const auto heading = std::make_shared<IVQuvLibraries>(root);
    root.addHeading(heading);
    return heading;
}

IVQuvLibraries::IVQuvLibraries(IVDirectoryRoot &root)
    : IVSpecialDirectory(root, "/QuvLibraries", text("Libraries"))
{
}

void IVQuvLibraries::listDirectories()
{
    const Paths removed = m_unregistered();
    DirectoryList rows;
    for (const QVariant &parser : m_customParsers()) {
        const auto library = PhotoLibrary::withDataFile(mediaSourceOf(parser));
        if (library && std::ranges::find(removed, library->path()) == removed.end())
            rows.append(rowOf(*library));
    }
    setDirectories(rows);
}

std::shared_ptr<LibraryDirectory> IVQuvLibraries::rowOf(const PhotoLibrary &library)
{
    const auto row = std::make_shared<LibraryDirectory>(root(), path(), library);
    if (auto known = libraryOf(row->path()))
        return known;
    row->disconnectLibrary = [this, self = row.get()] { removeCustomLibrary(*self); };
    return row;
}

std::shared_ptr<LibraryDirectory> IVQuvLibraries::libraryOf(const fs::path &path) const
{
    for (const auto &row : listedDirectories()) {
        if (isInside(path, row->path()))
            return std::static_pointer_cast<LibraryDirectory>(row);
    }
    return nullptr;
}

// A library that wasn't read yet stands in for its albums.
std::shared_ptr<IVDirectory> IVQuvLibraries::directoryAtPath(const fs::path &path)
{
    const auto row = IVSpecialDirectory::directoryAtPath(path);
    return row ? row : libraryOf(path);
}

void IVQuvLibraries::fillMenu(CommandMenu &menu, const SidebarRequest &request)
{
    menu.addAction(
        text("Connect Library..."), this, [this, window = request.window] { connectLibraries(window); });
}

void IVQuvLibraries::refresh()
{
    for (const auto &row : listedDirectories())
        row->refresh();
}

void IVQuvLibraries::connectLibraries(QWidget *window)
{
    const fs::path initial = BrowserPrefs::sharedPrefs().initialPath();
    const fs::path start = initial.empty() ? systemFolder(QStandardPaths::PicturesLocation) : initial;
    auto *dialog = new QFileDialog(
        window, text("Choose Libraries, or the Folders of Catalogs"), QFile::decodeName(start.c_str()));
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setOption(QFileDialog::DontUseNativeDialog); // the desktop's own chooses one folder
    dialog->setFileMode(QFileDialog::Directory);
    dialog->setLabelText(QFileDialog::Accept, '&' + text("Connect"));
    letChooseSeveral(*dialog);
    fitFileColumns(*dialog);
    dialog->resize(820, 520);
    connect(dialog, &QFileDialog::filesSelected, this, [this, window](const QStringList &chosen) {
        for (const QString &library : chosen)
            addCustomLibrary(QFile::encodeName(library).toStdString(), window);
    });
    dialog->open();
}

void IVQuvLibraries::addCustomLibrary(const fs::path &chosen, QWidget *window)
{
    using Found = std::vector<std::pair<PhotoLibrary, LibraryReading>>;
    const auto read = [chosen] {
        Found found;
        for (const PhotoLibrary &library : PhotoLibrary::at(chosen))
            found.emplace_back(library, LibraryReading::of(library));
        return found;
    };
    root().ask(chosen, this, read, [this, chosen, window = QPointer(window)](const Found &found) {
        for (const auto &[library, reading] : found) {
            if (!reading.top)
                continue;
            remember(library);
            listDirectories();
            rowOf(library)->setAlbum(*reading.top);
        }
        if (found.empty())
            refuseLibrary(chosen, text("It is no library of Lightroom, Photos, iPhoto or Aperture."), window);
        for (const auto &[library, reading] : found) {
            if (!reading.top)
                refuseLibrary(library.path(), reading.failure, window);
        }
    });
}

void IVQuvLibraries::remember(const PhotoLibrary &library)
{
    QVariantList parsers = m_customParsers();
    if (std::ranges::find(parsers, library.dataFile(), mediaSourceOf) == parsers.end()) {
        parsers.append(QVariantMap{{"className", library.kindName()},
            {"mediaSource", storedPath::from(library.dataFile())}, {"identifier", library.identifier()}});
        m_customParsers.set(parsers);
    }
    Paths removed = m_unregistered();
    if (std::erase(removed, library.path()))
        m_unregistered.set(removed);
}

void IVQuvLibraries::removeCustomLibrary(LibraryDirectory &library)
{
    Paths removed = m_unregistered();
    removed.push_back(library.library().path());
    m_unregistered.set(removed);
    library.forgetPictures();
    listDirectories();
}
