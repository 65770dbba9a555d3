#pragma once

#include "IVImage.h"

#include <QList>
#include <QObject>
#include <QSet>

using ImageList = QList<std::shared_ptr<IVImage>>;

// All that happens to images, told on the main thread and merged for one turn of the event loop. Any thread
// may report.
class ImageNews : public QObject {
    Q_OBJECT
public:
    static ImageNews &shared();

    void reportLookChanged(const KXFSRef &file); // orientation, crop, adjustments, or new pixels
    void reportMetadataChanged(const KXFSRef &file); // rating, flag, tags, keywords, texts, location

Q_SIGNALS:
    void lookChanged(const QSet<KXFSRef> &files);
    void metadataChanged(const QSet<KXFSRef> &files);
    void renamed(const KXFSRef &file, const std::filesystem::path &from);
    // The edits could not be written; they stay in memory and are tried again.
    void savingFailed(const KXFSRef &file, const QString &reason);
};
