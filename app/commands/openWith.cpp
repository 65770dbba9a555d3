#include "openWith.h"

#include <QApplication>
#include <QMenu>

#include "GeneralPrefs.h"
#include "Workspace.h"
#include "alert.h"
#include "fileCommands.h"
#include "text.h"

namespace fs = std::filesystem;
using Images = std::function<ImageList()>;

namespace {

void showingFailure(const std::function<void()> &work)
{
    try {
        work();
    } catch (const std::runtime_error &error) {
        alert(QApplication::activeWindow(), text("The files can't be opened."),
            QString::fromUtf8(error.what()));
    }
}

void openWith(const ImageList &images, const fs::path &application)
{
    if (images.isEmpty())
        return;
    GeneralPrefs::sharedPrefs().defaultApplication.set(application);
    showingFailure([&] { Workspace::open(fileCommands::pathsOf(images), application); });
}

void addApplication(
    QMenu &menu, QString title, const Workspace::Application &application, const Images &images)
{
    menu.addAction(application.icon, title.replace('&', "&&"),
        [images, path = application.path] { openWith(images(), path); });
}

void fillApplications(QMenu &menu, const Images &images)
{
    menu.clear();
    const ImageList files = images();
    if (files.isEmpty())
        return;
    for (const Workspace::Application &application : Workspace::applicationsFor(files.last()->path()))
        addApplication(menu, application.name, application, images);
    if (menu.isEmpty())
        menu.addAction(text("No Applications"))->setEnabled(false);
}

} // namespace

void addOpenWithEntries(QMenu &menu, const Images &images)
{
    menu.addAction(
        text("Reveal in File Manager"), [images] { Workspace::reveal(fileCommands::pathsOf(images())); });
    menu.addAction(text("Open with Default Application"),
        [images] { showingFailure([&] { Workspace::open(fileCommands::pathsOf(images())); }); });
    const auto last = Workspace::applicationAt(GeneralPrefs::sharedPrefs().defaultApplication());
    if (!last.name.isEmpty())
        addApplication(menu, text("Open with %1", {last.name}), last, images);
    QMenu *applications = menu.addMenu(text("Open with..."));
    QObject::connect(applications, &QMenu::aboutToShow, applications,
        [applications, images] { fillApplications(*applications, images); });
}
