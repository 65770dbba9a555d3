#include "Workspace.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <sys/stat.h>

#include <QGuiApplication>
#include <QUrl>

#include <gio/gdesktopappinfo.h>
#include <gio/gio.h>

#include "alert.h"
#include "callDesktop.h"
#include "fileUrls.h"
#include "glibObjects.h"
#include "text.h"
#include "trustedLinks.h"

namespace fs = std::filesystem;
using Workspace::Application;

namespace {

// Empty when the file can't be read.
std::string typeOf(const fs::path &path)
{
    const ObjectPtr<GFile> file(g_file_new_for_path(path.c_str()));
    const ObjectPtr<GFileInfo> info(g_file_query_info(
        file.get(), G_FILE_ATTRIBUTE_STANDARD_CONTENT_TYPE, G_FILE_QUERY_INFO_NONE, nullptr, nullptr));
    const char *type = info ? g_file_info_get_content_type(info.get()) : nullptr;
    return type ? type : "";
}

QIcon iconOf(GAppInfo *application)
{
    GIcon *icon = g_app_info_get_icon(application);
    const std::unique_ptr<char, decltype(&g_free)> name(icon ? g_icon_to_string(icon) : nullptr, g_free);
    const QString text = QString::fromUtf8(name.get());
    return text.startsWith(QLatin1Char('/')) ? QIcon(text) : QIcon::fromTheme(text);
}

Application describe(GAppInfo *application)
{
    const char *path = g_desktop_app_info_get_filename(G_DESKTOP_APP_INFO(application));
    return {
        QString::fromUtf8(g_app_info_get_display_name(application)), iconOf(application), path ? path : ""};
}

void launch(GAppInfo *application, const Workspace::Paths &files)
{
    std::vector<QByteArray> uris;
    for (const fs::path &file : files) {
        (void)trustedLinks::resolved(file); // the other program follows any link
        uris.push_back(urlOf(file).toEncoded());
    }
    GList *list = nullptr;
    for (auto uri = uris.rbegin(); uri != uris.rend(); ++uri)
        list = g_list_prepend(list, uri->data());
    const ObjectPtr<GAppLaunchContext> context(g_app_launch_context_new());
    g_app_launch_context_unsetenv(context.get(), "QT_WAYLAND_DECORATION"); // the frames of this program alone
    GError *error = nullptr;
    g_app_info_launch_uris(application, list, context.get(), &error);
    g_list_free(list);
    throwIfSet(error);
}

// The user's own choice first. This program may be that, and would only show the folder once more.
ObjectPtr<GAppInfo> fileManager()
{
    constexpr char folders[] = "inode/directory";
    const std::string own = QGuiApplication::desktopFileName().toStdString() + ".desktop";
    GList *applications = g_app_info_get_all_for_type(folders);
    if (GAppInfo *chosen = g_app_info_get_default_for_type(folders, false))
        applications = g_list_prepend(applications, chosen);
    ObjectPtr<GAppInfo> found;
    for (GList *next = applications; next && !found; next = next->next) {
        if (own != g_app_info_get_id(G_APP_INFO(next->data)))
            found.reset(G_APP_INFO(g_object_ref(next->data)));
    }
    g_list_free_full(applications, g_object_unref);
    if (!found)
        throw std::runtime_error(text("There is no file manager.").toStdString());
    return found;
}

// For desktops whose file manager can't select files for others.
void openFolderOf(const fs::path &file)
{
    try {
        launch(fileManager().get(), {file.parent_path()});
    } catch (const std::runtime_error &error) {
        alert(nullptr, QString::fromUtf8(error.what()));
    }
}

// Whoever adds a file reads and writes the whole list.
constexpr size_t mostRecentFiles = 300;
constexpr const char *ownName = "Vosk";

void removeOldFiles(GBookmarkFile &bookmarks)
{
    const std::unique_ptr<char *, decltype(&g_strfreev)> uris(
        g_bookmark_file_get_uris(&bookmarks, nullptr), g_strfreev);
    std::vector<std::pair<GDateTime *, const char *>> own; // by their last use
    for (char **uri = uris.get(); *uri; ++uri) {
        gsize count = 0;
        g_strfreev(g_bookmark_file_get_applications(&bookmarks, *uri, &count, nullptr));
        if (count == 1 && g_bookmark_file_has_application(&bookmarks, *uri, ownName, nullptr))
            own.emplace_back(g_bookmark_file_get_modified_date_time(&bookmarks, *uri, nullptr), *uri);
    }
    if (own.size() <= mostRecentFiles)
        return;
    const auto end = own.begin() + mostRecentFiles;
    std::ranges::nth_element(
        own, end, [](const auto &a, const auto &b) { return g_date_time_compare(a.first, b.first) > 0; });
    for (auto old = end; old != own.end(); ++old)
        g_bookmark_file_remove_item(&bookmarks, old->second, nullptr);
}

} // namespace

QList<Application> Workspace::applicationsFor(const fs::path &file)
{
    return applicationsForType(typeOf(file).c_str());
}

QList<Application> Workspace::applicationsForType(const char *mimeType)
{
    QList<Application> applications;
    GList *found = g_app_info_get_all_for_type(mimeType);
    for (GList *next = found; next; next = next->next)
        applications.append(describe(G_APP_INFO(next->data)));
    g_list_free_full(found, g_object_unref);
    std::ranges::sort(applications, [](const Application &a, const Application &b) {
        return a.name.compare(b.name, Qt::CaseInsensitive) < 0;
    });
    return applications;
}

Application Workspace::applicationAt(const fs::path &path)
{
    const ObjectPtr<GDesktopAppInfo> application(g_desktop_app_info_new_from_filename(path.c_str()));
    return application ? describe(G_APP_INFO(application.get())) : Application();
}

void Workspace::open(const Paths &files, const fs::path &application)
{
    const ObjectPtr<GDesktopAppInfo> info(g_desktop_app_info_new_from_filename(application.c_str()));
    if (!info)
        throw std::runtime_error("There is no application at " + application.string());
    launch(G_APP_INFO(info.get()), files);
}

void Workspace::open(const Paths &files)
{
    for (const fs::path &file : files) {
        GError *error = nullptr;
        const ObjectPtr<GFile> object(g_file_new_for_path(file.c_str()));
        const ObjectPtr<GAppInfo> application(g_file_query_default_handler(object.get(), nullptr, &error));
        throwIfSet(error);
        launch(application.get(), {file});
    }
}

void Workspace::reveal(const Paths &files)
{
    if (files.empty())
        return;
    QStringList uris;
    for (const fs::path &file : files)
        uris.append(QString::fromLatin1(urlOf(file).toEncoded()));
    callDesktop("org.freedesktop.FileManager1", "ShowItems", {uris, QString()},
        [file = files.front()](const QDBusMessage &answer) {
            if (answer.type() == QDBusMessage::ErrorMessage)
                openFolderOf(file);
        });
}

void Workspace::addToRecentFiles(const fs::path &file)
{
    static std::mutex mutex;
    std::lock_guard lock(mutex);
    const fs::path list = fs::path(g_get_user_data_dir()) / "recently-used.xbel";
    const std::unique_ptr<GBookmarkFile, decltype(&g_bookmark_file_free)> bookmarks(
        g_bookmark_file_new(), g_bookmark_file_free);
    // All programs share the list. One that can't be read is not to be replaced.
    std::error_code error;
    if (fs::exists(list, error) && !g_bookmark_file_load_from_file(bookmarks.get(), list.c_str(), nullptr))
        return;
    const QByteArray uri = urlOf(file).toEncoded();
    g_bookmark_file_set_mime_type(bookmarks.get(), uri, typeOf(file).c_str());
    g_bookmark_file_add_application(bookmarks.get(), uri, ownName, "Vosk %u");
    removeOldFiles(*bookmarks);
    g_bookmark_file_to_file(bookmarks.get(), list.c_str(), nullptr);
}

bool Workspace::onSameVolume(const Paths &files, const fs::path &folder)
{
    struct stat place;
    return !stat(folder.c_str(), &place) && std::ranges::all_of(files, [&](const fs::path &file) {
        struct stat status;
        return !lstat(file.c_str(), &status) && status.st_dev == place.st_dev;
    });
}
