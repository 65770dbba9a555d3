#pragma once

#include "IVImage.h"

#include <QCache>
#include <QElapsedTimer>
#include <QObject>
#include <QPixmap>
#include <QTimer>

// The thumbnails of one view, at the size it shows them.
class ShownThumbnails : public QObject {
    Q_OBJECT
public:
    explicit ShownThumbnails(QObject *parent = nullptr);

    // What is in sight, then what may come next. The box is the room for a picture, in device pixels.
    void setWanted(const ImageList &visible, const ImageList &next, QSize box);

    // In points, before it is fitted into a cell. Empty until there is a thumbnail.
    QSize sizeOf(const std::shared_ptr<IVImage> &image);
    // At a size in device pixels. A draft may have another size.
    QPixmap pixmap(const std::shared_ptr<IVImage> &image, QSize size, bool isDraft = false);
    bool hasFailed(const std::shared_ptr<IVImage> &image) const;
    // The step of its spinner, once an image keeps the user waiting.
    std::optional<int> spinner(const std::shared_ptr<IVImage> &image) const;

Q_SIGNALS:
    void changed(const std::shared_ptr<IVImage> &image);

private:
    struct Thumbnail {
        QSize size;
        QPixmap pixmap;
    };

    Thumbnail *thumbnail(const std::shared_ptr<IVImage> &image);
    void available(const std::shared_ptr<IVImage> &image);
    void turnSpinners();

    void demand();
    void fileMoved(const std::filesystem::path &from, const std::filesystem::path &to);

    QSize m_box;
    QCache<KXFSRef, Thumbnail> m_thumbnails{96 * 1024}; // kilobytes

    ImageList m_visible;
    ImageList m_next;
    std::filesystem::path m_folder; // of what is in sight
    int m_moves = 0; // into it and out of it, until there is calm
    QTimer m_calm;
    QHash<KXFSRef, qint64> m_waiting; // since when, by the clock
    QElapsedTimer m_clock;
    QTimer m_spinning;
    int m_step = 0;
};
