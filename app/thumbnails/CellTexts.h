#pragma once

#include "DiskQueues.h"
#include "IVImage.h"

#include <QCache>
#include <QObject>

// The texts that a view shows of images beside their names. A worker reads them, so that painting never waits
// for a disk. Once those of an image are known, its edits are in memory, too.
class CellTexts : public QObject {
    Q_OBJECT
public:
    // Runs on a worker that may outlive its view, so it can capture nothing.
    using Reader = QStringList (*)(const IVImage &);

    explicit CellTexts(Reader reader, QObject *parent = nullptr);

    // What is not known of these is read, in their order.
    void setWanted(const ImageList &images);
    // Null until they are known.
    const QStringList *textsOf(const std::shared_ptr<IVImage> &image) const;

    void clear(); // the reader gives others now
    void setReader(Reader reader);

Q_SIGNALS:
    void known(const std::shared_ptr<IVImage> &image);

private:
    void readMissing();
    void take(const std::shared_ptr<IVImage> &image, const QStringList &texts);
    void readAgain(const QSet<KXFSRef> &files);

    Reader m_reader;
    ImageList m_wanted;
    ImageList m_missing; // of these, in work
    QCache<KXFSRef, QStringList> m_texts{10'000};
    QSet<KXFSRef> m_outdated; // their old texts stay until the new ones are there
    DiskQueues m_queue{std::chrono::seconds(2)};
};
