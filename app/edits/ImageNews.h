#pragma once

#include "KXFSRef.h"

#include <deque>
#include <mutex>

#include <QList>
#include <QObject>
#include <QSet>

// What happens to images, told on the main thread and merged for one turn of the event loop, that of
// thousands for several. Any thread may report. FileReferenceNews tells when their files are moved or
// replaced.
class ImageNews : public QObject {
    Q_OBJECT
public:
    static ImageNews &shared();

    void reportLookChanged(const KXFSRef &file); // orientation, crop, adjustments, or new pixels
    void reportMetadataChanged(const KXFSRef &file); // rating, texts …, or whether they are saved
    void reportSavingFailed(const KXFSRef &file, const QString &reason);

Q_SIGNALS:
    void lookChanged(const QSet<KXFSRef> &files);
    void metadataChanged(const QSet<KXFSRef> &files);
    // The edits of these files could not be written. They stay in memory and are tried again, unless their
    // disk was silent from the start; each file is told once. The reason is that of one of them.
    void savingFailed(const QList<KXFSRef> &files, const QString &reason);

private:
    using Portions = std::deque<QSet<KXFSRef>>; // each for one turn
    void report(Portions &files, const KXFSRef &file);
    void tellSoon();
    void tell();

    std::mutex m_mutex;
    bool m_isDue = false;
    Portions m_looks;
    Portions m_metadata;
    QSet<KXFSRef> m_unsaved;
    QString m_reason;
};
