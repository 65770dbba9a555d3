#include "ThemeImageSetting.h"

#include <QFile>

#include "PathSetting.h"

namespace {

const QString themeFolder = ":/themes/";

} // namespace

QString ThemeImageSetting::operator()() const
{
    const std::filesystem::path path = storedPath::read(m_settings.value(key()));
    const QString name = QFile::decodeName(path.c_str());
    return path.is_relative() && !name.isEmpty() ? themeFolder + name : name;
}

void ThemeImageSetting::set(const QString &path)
{
    if (path.isEmpty())
        reset();
    else if (path.startsWith(themeFolder))
        m_settings.set(key(), path.mid(themeFolder.size()));
    else
        m_settings.set(key(), storedPath::from(QFile::encodeName(path).toStdString()));
}
