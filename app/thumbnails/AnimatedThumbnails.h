#pragma once

#include "IVImageDrawable.h"
#include "ImageManager.h"

#include <map>

#include <QPixmap>

// Plays the animated pictures that a view shows. They play by themselves if the settings say so, and as the
// user wants from then on.
class AnimatedThumbnails : public QObject {
    Q_OBJECT
public:
    explicit AnimatedThumbnails(QObject *parent = nullptr);

    void setVisibleImages(const ImageList &images);

    bool animates(const std::shared_ptr<IVImage> &image) const; // known once it is loaded
    bool isAnimating(const std::shared_ptr<IVImage> &image) const;
    void setAnimating(const std::shared_ptr<IVImage> &image, bool isAnimating);
    // The present frame at a size in device pixels; none while there is nothing to show.
    QPixmap pixmap(const std::shared_ptr<IVImage> &image, QSize size);

Q_SIGNALS:
    void changed(const std::shared_ptr<IVImage> &image);

private:
    struct Player {
        ImageManager::RequestPtr request;
        std::unique_ptr<IVImageDrawable> drawable; // none for a still picture
        QPixmap frame;
    };

    void loadVisible();
    void loaded(const std::shared_ptr<IVImage> &image);
    Player *playerOf(const std::shared_ptr<IVImage> &image);
    const Player *playerOf(const std::shared_ptr<IVImage> &image) const;

    ImageList m_visible;
    std::map<KXFSRef, Player> m_players; // of what is visible and may be animated
    QHash<KXFSRef, bool> m_wishes; // the user's
    QTimer m_rest; // starts loading when scrolling has stopped
};
