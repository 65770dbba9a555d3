#include "ThumbnailView.h"

#include "CommandMenu.h"
#include "ImageNews.h"
#include "alert.h"
#include "files.h"
#include "text.h"

#include <QAbstractScrollArea>
#include <QDropEvent>
#include <QFile>
#include <QMimeData>
#include <QTimer>
#include <QUrl>

namespace fs = std::filesystem;

namespace {

// Names are bytes, and not all of them are text.
QUrl urlOf(const fs::path &path)
{
    const QByteArray bytes = QByteArray::fromStdString(path.string());
    return QUrl::fromEncoded("file://" + bytes.toPercentEncoding("/"));
}

std::vector<fs::path> filesOf(const QMimeData &data)
{
    std::vector<fs::path> files;
    for (const QUrl &url : data.urls()) {
        if (url.isLocalFile())
            files.emplace_back(
                QByteArray::fromPercentEncoding(url.path(QUrl::FullyEncoded).toLatin1()).toStdString());
    }
    return files;
}

// The pictures' files may have changed without a trace.
void refresh(const ImageList &images)
{
    for (const auto &image : images) {
        image->contentChanged();
        ImageNews::shared().reportLookChanged(image->fsRef());
    }
}

} // namespace

void ThumbnailView::setObjectsController(IVObjectsController *controller)
{
    if (controller == m_controller)
        return;
    if (m_controller)
        m_controller->disconnect(m_widget);
    m_controller = controller;
    if (controller) {
        QObject::connect(
            controller, &IVObjectsController::imagesChanged, m_widget, [this] { imagesChanged(); });
        QObject::connect(
            controller, &IVObjectsController::orderChanged, m_widget, [this] { imagesChanged(); });
        QObject::connect(
            controller, &IVObjectsController::selectionDidChange, m_widget, [this] { selectionChanged(); });
    }
    imagesChanged();
    selectionChanged();
}

ImageList ThumbnailView::selectedImages() const
{
    return m_controller ? m_controller->selectedImages() : ImageList();
}

void ThumbnailView::scrollSelectedImagesToVisible()
{
    if (m_controller && m_controller->selectedImage())
        scrollImageToVisible(m_controller->selectedImage());
}

void ThumbnailView::open() const
{
    if (openImages && !selectedImages().isEmpty())
        openImages();
}

void ThumbnailView::showMenu(const QPoint &globalPosition)
{
    CommandMenu menu;
    if (fillMenu)
        fillMenu(menu);
    if (const ImageList images = selectedImages(); !images.isEmpty()) {
        menu.addSeparator();
        menu.addAction(text("Refresh"), m_widget, [images] { refresh(images); });
    }
    menu.exec(globalPosition);
}

QMimeData *ThumbnailView::dragData() const
{
    QList<QUrl> urls;
    for (const auto &image : selectedImages())
        urls.append(urlOf(image->path()));
    auto *data = new QMimeData;
    data->setUrls(urls);
    return data;
}

// Files are moved here, as within a file manager, unless their owner or the user wants a copy.
Qt::DropAction ThumbnailView::fileAction(const QDropEvent &event) const
{
    const bool wantsCopy = event.modifiers().testFlag(Qt::ControlModifier);
    if (!dropFiles || !event.mimeData()->hasUrls())
        return Qt::IgnoreAction;
    if (event.possibleActions().testFlag(Qt::MoveAction) && !wantsCopy)
        return Qt::MoveAction;
    return event.possibleActions().testFlag(Qt::CopyAction) ? Qt::CopyAction : Qt::IgnoreAction;
}

bool ThumbnailView::dropsFiles(QDropEvent &event) const
{
    const Qt::DropAction action = fileAction(event);
    const std::vector<fs::path> files = filesOf(*event.mimeData());
    if (action == Qt::IgnoreAction || files.empty())
        return false;
    event.setDropAction(action);
    event.accept();
    // The other program waits for the end of the drop, and must not wait for a question to the user.
    QTimer::singleShot(0, m_widget, [this, files, action] { dropFiles(files, action); });
    return true;
}

void ThumbnailView::rename(const std::shared_ptr<IVImage> &image, const QString &name) const
{
    const QString plain = QString(name).replace(QLatin1Char('/'), QLatin1Char(':'));
    if (plain.isEmpty() || plain == image->name())
        return;
    const fs::path from = image->path();
    const fs::path to = from.parent_path() / QFile::encodeName(plain).toStdString();
    try {
        files::move(from, to);
        KXFSRef::moved(from, to);
    } catch (const fs::filesystem_error &error) {
        alert(m_widget, text("“%1” can't be renamed to “%2”.", {image->name(), plain}),
            QString::fromStdString(error.code().message()));
    }
}
