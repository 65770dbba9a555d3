#pragma once

#include "IVImage.h"

#include <QObject>
#include <QPixmap>

// Builds thumbnails on all cores, what is visible first, and keeps them in the thumbnail database.
class ThumbnailManager : public QObject {
    Q_OBJECT
public:
    static ThumbnailManager &shared();

    // The images a view wants, most urgent first; it takes the place of what the view wanted before. The box
    // is in device pixels. An owner that is destroyed wants nothing.
    void setWanted(const QObject *owner, const QList<std::shared_ptr<IVImage>> &images, QSize box);

    // The thumbnail at about that size, if it is in memory; perhaps one of another size or of an older look.
    QPixmap thumbnail(const std::shared_ptr<IVImage> &image, QSize box);

    // A fraction of the usual speed, while something more urgent loads.
    void setComputationSpeed(double speed);

Q_SIGNALS:
    void available(const std::shared_ptr<IVImage> &image);
    void failed(const std::shared_ptr<IVImage> &image);
};
