#include "ImageNews.h"

#include <utility>

#include "onMainThread.h"

ImageNews &ImageNews::shared()
{
    static ImageNews news;
    return news;
}

void ImageNews::reportLookChanged(const KXFSRef &file)
{
    report(m_looks, file);
}

void ImageNews::reportMetadataChanged(const KXFSRef &file)
{
    report(m_metadata, file);
}

void ImageNews::reportSavingFailed(const KXFSRef &file, const QString &reason)
{
    {
        std::lock_guard lock(m_mutex);
        m_reason = reason;
    }
    report(m_unsaved, file);
}

void ImageNews::report(QSet<KXFSRef> &files, const KXFSRef &file)
{
    std::lock_guard lock(m_mutex);
    files.insert(file);
    if (!std::exchange(m_isDue, true))
        onMainThread([this] { tell(); });
}

void ImageNews::tell()
{
    QSet<KXFSRef> looks;
    QSet<KXFSRef> metadata;
    QSet<KXFSRef> unsaved;
    QString reason;
    {
        std::lock_guard lock(m_mutex);
        m_isDue = false;
        looks.swap(m_looks);
        metadata.swap(m_metadata);
        unsaved.swap(m_unsaved);
        reason = m_reason;
    }
    if (!looks.isEmpty())
        Q_EMIT lookChanged(looks);
    if (!metadata.isEmpty())
        Q_EMIT metadataChanged(metadata);
    if (!unsaved.isEmpty())
        Q_EMIT savingFailed(unsaved.values(), reason);
}
