#include "programFolders.h"

#include <QFile>
#include <QStandardPaths>

namespace {

std::filesystem::path folder(QStandardPaths::StandardLocation location)
{
    return std::filesystem::path(QFile::encodeName(QStandardPaths::writableLocation(location)).toStdString())
        / "org.vosk.vosk";
}

} // namespace

std::filesystem::path programFolders::settings()
{
    return folder(QStandardPaths::GenericConfigLocation);
}

std::filesystem::path programFolders::data()
{
    return folder(QStandardPaths::GenericDataLocation);
}

std::filesystem::path programFolders::cache()
{
    return folder(QStandardPaths::GenericCacheLocation);
}
