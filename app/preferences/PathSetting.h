#pragma once

#include <filesystem>
#include <vector>

#include "Setting.h"

// Paths in settings. The user's home folder is stored as "~", so that settings still hold when it moves.
namespace storedPath {

// Text, or data where the path is none.
QVariant from(const std::filesystem::path &path);
// Empty when the value is no path.
std::filesystem::path read(const QVariant &value);

} // namespace storedPath

// An empty path stands for none.
class PathSetting : public SettingBase {
public:
    explicit PathSetting(const QString &key)
        : SettingBase(key, Settings::shared())
    {
    }

    std::filesystem::path operator()() const;
    void set(const std::filesystem::path &path);
};

class PathListSetting : public SettingBase {
public:
    explicit PathListSetting(const QString &key)
        : SettingBase(key, Settings::shared())
    {
    }

    std::vector<std::filesystem::path> operator()() const;
    void set(const std::vector<std::filesystem::path> &paths);
};
