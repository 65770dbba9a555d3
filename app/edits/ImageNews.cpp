#include "ImageNews.h"

#include <utility>

#include "onMainThread.h"

namespace {

// Whoever changes thousands at once holds up no window with the news of all.
constexpr qsizetype mostAtOnce = 5000;

QSet<KXFSRef> takeSome(QSet<KXFSRef> &files)
{
    if (files.size() <= mostAtOnce)
        return std::exchange(files, {});
    QSet<KXFSRef> some;
    for (auto file = files.begin(); some.size() < mostAtOnce; file = files.erase(file))
        some.insert(*file);
    return some;
}

} // namespace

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
        looks = takeSome(m_looks);
        metadata = takeSome(m_metadata);
        unsaved.swap(m_unsaved);
        reason = m_reason;
        m_isDue = !m_looks.isEmpty() || !m_metadata.isEmpty();
        if (m_isDue)
            onMainThread([this] { tell(); });
    }
    if (!looks.isEmpty())
        Q_EMIT lookChanged(looks);
    if (!metadata.isEmpty())
        Q_EMIT metadataChanged(metadata);
    if (!unsaved.isEmpty())
        Q_EMIT savingFailed(unsaved.values(), reason);
}
