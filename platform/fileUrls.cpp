#include "fileUrls.h"

#include <QMimeData>

namespace {

const QString copiedFiles = QStringLiteral("x-special/gnome-copied-files");

} // namespace

QList<QUrl> fileUrls::from(const std::vector<std::filesystem::path> &files)
{
    QList<QUrl> urls;
    for (const std::filesystem::path &file : files) {
        const QByteArray bytes = QByteArray::fromStdString(file.native());
        urls.append(QUrl::fromEncoded("file://" + bytes.toPercentEncoding("/")));
    }
    return urls;
}

std::vector<std::filesystem::path> fileUrls::read(const QList<QUrl> &urls)
{
    std::vector<std::filesystem::path> files;
    for (const QUrl &url : urls) {
        const QByteArray path = url.path(QUrl::FullyEncoded).toLatin1();
        if (url.isLocalFile())
            files.emplace_back(QByteArray::fromPercentEncoding(path).toStdString());
    }
    return files;
}

QMimeData *fileUrls::clipboardData(const std::vector<std::filesystem::path> &files, bool isCut)
{
    auto *data = new QMimeData;
    QByteArray list = isCut ? "cut" : "copy";
    QStringList names;
    for (const QUrl &url : from(files))
        list += '\n' + url.toEncoded();
    for (const std::filesystem::path &file : files)
        names.append(QString::fromStdString(file.filename()));
    data->setUrls(from(files));
    data->setData(copiedFiles, list);
    data->setText(names.join(QLatin1Char('\n')));
    return data;
}

bool fileUrls::isCut(const QMimeData &data)
{
    return data.data(copiedFiles).startsWith("cut");
}
