#include "BatchProcessor.h"

#include "FileGroup.h"

#include <QRegularExpression>

namespace {

// Without extension.
std::string usableName(QString name, const std::filesystem::path &file)
{
    static const QRegularExpression unusable(R"(^[.\s]+|\x00)");
    // A name that isn't UTF-8 would not come back as it was.
    const bool isSame = name == QString::fromStdString(file.stem());
    name.remove(unusable).replace('/', ':');
    return isSame || name.isEmpty() ? file.stem().string() : name.toStdString();
}

} // namespace

bool BatchProcessor::needsDate() const
{
    return (name && name->needsDate()) || (subfolder && subfolder->needsDate());
}

BatchProcessor::Path BatchProcessor::nextPathForImage(const IVImage &image)
{
    return nextPath(image.path(), needsDate() ? image.exifOrFileDate() : QDateTime());
}

BatchProcessor::Path BatchProcessor::nextPath(const Path &file, const QDateTime &date)
{
    const std::string key = extension.empty() ? FileGroups::shotOf(file) : file.string();
    return path(file, date, numbers.try_emplace(key, numbers.size()).first->second);
}

BatchProcessor::Path BatchProcessor::path(const Path &file, const QDateTime &date, qint64 number) const
{
    const Path fileName = usableName(name ? name->name(file, date, number) : QString(), file)
        + (extension.empty() ? file.extension().string() : '.' + extension);
    const QString levels = subfolder ? subfolder->name(file, date, number) : QString();
    const Path folder = destinationFolder.empty() ? file.parent_path() : destinationFolder;
    return levels.count('/') == levels.size() ? folder / fileName : folder / relativePath(levels) / fileName;
}
