#pragma once

#include "DiskQueues.h"
#include "IVImage.h"

#include <QCache>
#include <QObject>

// What a view tells about images beside their names. A worker reads it, so that painting never waits for a
// disk. Once the facts of an image are known, its edits are in memory, too.
class ImageFacts : public QObject {
    Q_OBJECT
public:
    // Runs on a worker that may outlive its view, so it can capture nothing.
    using Reader = QStringList (*)(const IVImage &);

    explicit ImageFacts(Reader reader, QObject *parent = nullptr);

    // What is not known of these is read, in their order.
    void setWanted(const ImageList &images);
    // Null until they are known.
    const QStringList *factsOf(const std::shared_ptr<IVImage> &image) const;

    void clear(); // the reader gives other facts now
    void setReader(Reader reader);

Q_SIGNALS:
    void known(const std::shared_ptr<IVImage> &image);

private:
    void readMissing();
    void take(const std::shared_ptr<IVImage> &image, const QStringList &facts);
    void readAgain(const QSet<KXFSRef> &files);

    Reader m_reader;
    ImageList m_wanted;
    ImageList m_missing; // of these, in work
    QCache<KXFSRef, QStringList> m_facts{10'000};
    QSet<KXFSRef> m_outdated; // their old facts stay until the new ones are there
    DiskQueues m_queue{std::chrono::seconds(2)};
};
