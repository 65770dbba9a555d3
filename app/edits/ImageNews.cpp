#include "ImageNews.h"

#include <utility>

#include "onMainThread.h"

namespace {

// Whoever changes thousands at once holds up no window with the news of all.
constexpr qsizetype mostAtOnce = 5000;

QSet<KXFSRef> takeFirst(std::deque<QSet<KXFSRef>> &portions)
{
    if (portions.empty())
        return {};
    QSet<KXFSRef> first = std::move(portions.front());
    portions.pop_front();
    return first;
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
    std::lock_guard lock(m_mutex);
    m_reason = reason;
    m_unsaved.insert(file);
    tellSoon();
}

void ImageNews::report(Portions &files, const KXFSRef &file)
{
    std::lock_guard lock(m_mutex);
    if (files.empty() || files.back().size() >= mostAtOnce)
        files.emplace_back();
    files.back().insert(file);
    tellSoon();
}

// The caller holds the mutex.
void ImageNews::tellSoon()
{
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
        looks = takeFirst(m_looks);
        metadata = takeFirst(m_metadata);
        unsaved.swap(m_unsaved);
        reason = m_reason;
        m_isDue = !m_looks.empty() || !m_metadata.empty();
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
