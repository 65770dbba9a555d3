#include "SearchesFile.h"

#include "Notifier.h"
#include "PropertyList.h"
#include "failureReason.h"
#include "text.h"

SearchesFile::SearchesFile(IVDirectoryRoot &root, KXFSRef file)
    : SmartFolderList(root)
    , m_file(std::move(file))
{
}

void SearchesFile::setContents(const QVariantMap &contents)
{
    if (std::exchange(m_contents, contents) != contents)
        load(
            contents["CompatibleVersion"].toString() == "1" ? contents["Searches"].toList() : QVariantList());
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
