#include "openWith.h"

#include <QApplication>
#include <QMenu>

#include "GeneralPrefs.h"
#include "Workspace.h"
#include "alert.h"
#include "disksAnswer.h"
#include "failureReason.h"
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
        alert(QApplication::activeWindow(), text("The files can't be opened."), failureReason(error));
    }
}

void openWith(const ImageList &images, const fs::path &application)
{
    if (images.isEmpty())
        return;
    GeneralPrefs::sharedPrefs().defaultApplication.set(application);
    const auto files = fileCommands::pathsOf(images);
    if (disksAnswer(files, QApplication::activeWindow()))
        showingFailure([&] { Workspace::open(files, application); });
}

void showApplication(QAction &entry, QString title, const Workspace::Application &application)
{
    entry.setText(title.replace('&', "&&"));
    entry.setIcon(application.icon);
}

void fillApplications(QMenu &menu, const Images &images)
{
    menu.clear();
    const ImageList files = images();
    if (files.isEmpty())
        return;
    for (const Workspace::Application &application : Workspace::applicationsFor(files.last()->path())) {
        QAction *entry =
            menu.addAction(QString(), [images, path = application.path] { openWith(images(), path); });
        showApplication(*entry, application.name, application);
    }
    if (menu.isEmpty())
        menu.addAction(text("No Applications"))->setEnabled(false);
}

// There once the user has chosen an application.
QAction *addLastApplication(QMenu &menu, const Images &images)
{
    const PathSetting &last = GeneralPrefs::sharedPrefs().defaultApplication;
    QAction *entry = menu.addAction(QString(), [images, &last] { openWith(images(), last()); });
    entry->setVisible(false);
    QObject::connect(&menu, &QMenu::aboutToShow, entry, [entry, &last] {
        const Workspace::Application application = Workspace::applicationAt(last());
        showApplication(*entry, text("Open with %1", {application.name}), application);
        entry->setVisible(!application.name.isEmpty());
    });
    return entry;
}

QAction *addApplications(QMenu &menu, const Images &images)
{
    QMenu *applications = menu.addMenu(text("Open with..."));
    QObject::connect(applications, &QMenu::aboutToShow, applications,
        [applications, images] { fillApplications(*applications, images); });
    return applications->menuAction();
}

} // namespace

void addOpenWithEntries(QMenu &menu, const Images &images)
{
    const auto files = [images] { return fileCommands::pathsOf(images()); };
    const std::array entries{
        menu.addAction(text("Reveal in File Manager"), [files] { Workspace::reveal(files()); }),
        menu.addAction(text("Open with Default Application"),
            [files] {
                if (disksAnswer(files(), QApplication::activeWindow())) // it looks at them for their types
                    showingFailure([&] { Workspace::open(files()); });
            }),
        addLastApplication(menu, images),
        addApplications(menu, images),
    };
    QObject::connect(&menu, &QMenu::aboutToShow, entries.front(), [entries, images] {
        for (QAction *entry : entries)
            entry->setEnabled(areOnDisk(images()));
    });
}
