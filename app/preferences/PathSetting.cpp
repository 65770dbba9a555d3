#include "PathSetting.h"

#include <QDir>

namespace fs = std::filesystem;

namespace {

// Without a slash at its end.
std::string homeFolder()
{
    return QDir::homePath().toStdString();
}

} // namespace

QVariant storedPath::from(const fs::path &path)
{
    std::string bytes = path.native();
    const std::string home = homeFolder();
    if (bytes == home || bytes.starts_with(home + '/'))
        bytes.replace(0, home.size(), 1, '~');

    const QString text = QString::fromStdString(bytes);
    return text.toStdString() == bytes ? QVariant(text) : QVariant(QByteArray::fromStdString(bytes));
}

fs::path storedPath::read(const QVariant &value)
{
    if (value.typeId() != QMetaType::QString && value.typeId() != QMetaType::QByteArray)
        return {};
    std::string bytes = value.toByteArray().toStdString();
    if (bytes == "~" || bytes.starts_with("~/"))
        bytes.replace(0, 1, homeFolder());
    return bytes;
}

fs::path PathSetting::operator()() const
{
    return storedPath::read(m_settings.value(key()));
}

void PathSetting::set(const fs::path &path)
{
    m_settings.set(key(), path.empty() ? QVariant() : storedPath::from(path));
}

std::vector<fs::path> PathListSetting::operator()() const
{
    std::vector<fs::path> paths;
    for (const QVariant &value : m_settings.value(key()).toList()) {
        if (const fs::path path = storedPath::read(value); !path.empty())
            paths.push_back(path);
    }
    return paths;
}

void PathListSetting::set(const std::vector<fs::path> &paths)
{
    QVariantList values;
    for (const fs::path &path : paths)
        values.append(storedPath::from(path));
    m_settings.set(key(), values);
}
