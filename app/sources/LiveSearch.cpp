#include "LiveSearch.h"

#include "IVDirectoryRoot.h"
#include "ImageNews.h"

namespace {

// Edits are told when they are made, and written a moment later.
constexpr std::chrono::milliseconds timeToWriteEdits{300};

} // namespace

LiveSearch::LiveSearch(
    IVDirectoryRoot &root, SearchQuery query, SearchScope scope, const std::filesystem::path &index)
    : m_root(root)
{
    const QPointer self(this);
    const auto changed = [self](const QuarvQueue::Names &paths) {
        if (self)
            self->addChanges(paths, SearchWalk::Watched);
    };
    const auto deliver = [self](const SearchNews &news) {
        onMainThread([=] {
            if (self)
                Q_EMIT self->found(news);
        });
    };
    m_walk = std::make_shared<SearchWalk>(
        std::move(query), std::move(scope), index, SearchWatches(root.watcher(), changed), deliver);
    followOwnChanges();
    start(&SearchWalk::recall);
}

LiveSearch::~LiveSearch()
{
    if (m_work)
        m_work->request_stop();
    m_root.discard(std::move(m_walk));
}

void LiveSearch::followOwnChanges()
{
    m_editsWritten.setSingleShot(true);
    connect(&m_editsWritten, &QTimer::timeout, this, [this] {
        addChanges(std::exchange(m_edited, {}), SearchWalk::Own);
        // Their folders are watched in vain: the system tells only the one whose name was used.
        addChanges(std::exchange(m_otherNames, {}), SearchWalk::Watched);
    });
    connect(&ImageNews::shared(), &ImageNews::metadataChanged, this, [this](const QSet<KXFSRef> &files) {
        for (const KXFSRef &file : files) {
            m_edited.insert(file.path());
            for (const KXFSRef &other : file.otherNames())
                m_otherNames.insert(other.path());
        }
        m_editsWritten.start(timeToWriteEdits);
    });
    connect(&FileReferenceNews::shared(), &FileReferenceNews::moved, this,
        [this](const std::filesystem::path &from, const std::filesystem::path &to) {
            addChanges({from.native(), to.native()}, SearchWalk::Own);
        });
}

void LiveSearch::addChanges(const QuarvQueue::Names &paths, SearchWalk::Origin origin)
{
    m_walk->addChanges(paths, origin);
    if (!m_work)
        start(&SearchWalk::work);
}

// Somebody waits for the known hits, but not for the walk.
void LiveSearch::start(Step step)
{
    const bool isFirst = step == &SearchWalk::recall;
    RAOperationQueue &queue = isFirst ? m_root.readers() : m_root.walkers();
    m_work = queue.addOperation([step, isFirst, walk = m_walk, self = QPointer(this)](std::stop_token stop) {
        if (!stop.stop_requested())
            std::invoke(step, *walk, stop);
        if (stop.stop_requested())
            return;
        onMainThread([self, isFirst] {
            if (!self)
                return;
            self->m_work.reset();
            if (isFirst || self->m_walk->hasChanges())
                self->start(&SearchWalk::work);
        });
    });
}
