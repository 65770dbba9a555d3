#include "SearchesFile.h"

#include "Notifier.h"
#include "PropertyList.h"
#include "failureReason.h"
#include "text.h"

// Nobody makes so many, but a stranger's file might, and each is a row of the sidebar.
constexpr qsizetype mostSearches = 500;

SearchesFile::SearchesFile(IVDirectoryRoot &root, KXFSRef file)
    : SmartFolderList(root)
    , m_file(std::move(file))
{
}

void SearchesFile::setContents(const QVariantMap &contents)
{
    if (std::exchange(m_contents, contents) == contents)
        return;
    const QVariantList searches = contents["Searches"].toList();
    const bool isUsable = contents["CompatibleVersion"].toString() == "1" && searches.size() <= mostSearches;
    load(isUsable ? searches : QVariantList());
}

void SearchesFile::save()
{
    m_contents.clear(); // whatever the file is read to hold next counts
    try {
        if (entries().isEmpty())
            std::filesystem::remove(listPath());
        else
            PropertyList::save(
                listPath(), QVariantMap{{"CompatibleVersion", "1"}, {"Searches", definitions()}});
    } catch (const std::exception &error) {
        const QString folder = QString::fromStdString(listPath().parent_path().filename());
        Notifier::warn(text("The smart folders of “%1” can't be saved.", {folder}), failureReason(error));
    }
}
