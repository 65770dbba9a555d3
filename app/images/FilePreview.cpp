#include "FilePreview.h"

#include "RecyclerManager.h"
#include "StillPicture.h"

#include <algorithm>
#include <chrono>
#include <string_view>

#include <QCryptographicHash>
#include <QImage>
#include <QStandardPaths>

namespace fs = std::filesystem;

namespace {

constexpr std::string_view extensions[] = {
    ".afphoto", ".afdesign", ".afpublisher", ".pxd", ".clip", ".acorn"};
// The desktop's folders, the largest pictures first.
constexpr const char *folders[] = {"xx-large", "x-large", "large", "normal"};

bool isCurrent(const QImage &preview, const fs::path &file)
{
    std::error_code error;
    const auto changed = std::chrono::file_clock::to_sys(fs::last_write_time(file, error));
    const auto seconds = std::chrono::floor<std::chrono::seconds>(changed).time_since_epoch().count();
    return !error && preview.text("Thumb::MTime").toLongLong() == seconds;
}

} // namespace

bool hasFilePreview(const fs::path &file)
{
    return std::ranges::find(extensions, file.extension().string()) != std::end(extensions);
}

std::shared_ptr<Picture> filePreview(const fs::path &file)
{
    const QByteArray url =
        "file://" + QByteArray::fromStdString(file.string()).toPercentEncoding("/!$&'()*+,=:@");
    const QString name = QCryptographicHash::hash(url, QCryptographicHash::Md5).toHex() + ".png";
    const QString cache =
        QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/thumbnails/";
    for (const char *folder : folders) {
        const QImage preview(cache + folder + '/' + name);
        if (!preview.isNull() && isCurrent(preview, file))
            return RecyclerManager::make<StillPicture>(preview, preview.size());
    }
    return nullptr;
}
