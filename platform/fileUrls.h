#pragma once

#include <filesystem>
#include <vector>

#include <QList>
#include <QUrl>

class QMimeData;

// Files as other programs hand them over: by drags and by the clipboard. Names are bytes, and not all of them
// are text.
namespace fileUrls {

QList<QUrl> from(const std::vector<std::filesystem::path> &files);
std::vector<std::filesystem::path> read(const QList<QUrl> &urls); // only those of this computer

// What "cut" and "copy" put on the clipboard, as file managers know it.
QMimeData *clipboardData(const std::vector<std::filesystem::path> &files, bool isCut);
bool isCut(const QMimeData &data);

} // namespace fileUrls
