#include "ImageArrangement.h"

#include "BrowserPrefs.h"
#include "IVDirectoryRoot.h"
#include "ImageNews.h"
#include "onMainThread.h"

#include <algorithm>

namespace {

constexpr int immediateCount = 500; // so many names are sorted before anybody notices

} // namespace

ImageArrangement::ImageArrangement()
{
    connect(&IVDirectoryRoot::sharedRoot(), &IVDirectoryRoot::failedImagesChanged, this,
        &ImageArrangement::hideFailedImages);
    connect(&BrowserPrefs::sharedPrefs().hideUnknownImages, &SettingBase::changed, this,
        &ImageArrangement::hideFailedImages);
    connect(&IVDirectoryRoot::sharedRoot(), &IVDirectoryRoot::manualOrderChanged, this,
        [this](const std::vector<std::filesystem::path> &folders) {
            if (m_rules.order.key != SortKey::Manual || pathsOf(m_directories) != folders)
                return;
            readPlaces();
            m_rules.numbers.clear();
            startOver();
        });
    connect(&ImageNews::shared(), &ImageNews::metadataChanged, this, &ImageArrangement::noteEdits);
    connect(&ImageNews::shared(), &ImageNews::lookChanged, this, &ImageArrangement::noteEdits);
    connect(&FileReferenceNews::shared(), &FileReferenceNews::moved, this,
        [this](const std::filesystem::path &, const std::filesystem::path &to) {
            if (const KXFSRef file = KXFSRef::known(to)) // else nobody shows it
                noteEdits({file});
        });
    // Not while a view still works on the click that has chosen others.
    connect(&IVDirectoryRoot::sharedRoot().imagesInUse(), &ImagesInUse::changed, this,
        &ImageArrangement::filterEdited, Qt::QueuedConnection);
    hideFailedImages();
}

ImageArrangement::~ImageArrangement()
{
    // The end of a scan is news as well, and whoever heard it would ask a list that is half gone.
    for (const auto &directory : std::as_const(m_directories))
        directory->disconnect(this);
    if (m_whole)
        m_whole->disconnect(this);
    withdrawWork();
}

void ImageArrangement::setDirectories(const DirectoryList &directories)
{
    const bool keepsImages = std::ranges::any_of(
        std::as_const(m_directories), [&](const auto &directory) { return directories.contains(directory); });
    ImageList removed;
    ImageList added;
    QList<std::shared_ptr<IVDirectory::Scan>> scans;
    for (const auto &directory : std::as_const(m_directories)) {
        if (directories.contains(directory))
            continue;
        directory->disconnect(this);
        if (keepsImages)
            removed += directory->images();
    }
    for (const auto &directory : directories) {
        if (!m_directories.contains(directory)) {
            follow(directory);
            added += directory->images();
        }
        scans.append(directory->scan());
    }
    m_directories = directories;
    m_scans.swap(scans);
    if (!keepsImages) {
        removeAll();
        m_rules.numbers.clear();
    }
    readPlaces();
    change(added, {}, removed);
    Q_EMIT scanStateChanged();
}

void ImageArrangement::follow(const std::shared_ptr<IVDirectory> &directory)
{
    connect(directory.get(), &IVDirectory::imagesChanged, this, &ImageArrangement::change);
    connect(directory.get(), &IVDirectory::stateChanged, this, &ImageArrangement::scanStateChanged);
}

void ImageArrangement::setImages(const ImageList &images)
{
    setDirectories({});
    change(images, {}, {});
}

void ImageArrangement::setPartOf(std::shared_ptr<ImageArrangement> whole, const ImageList &images)
{
    m_whole = std::move(whole);
    QHash<KXFSRef, std::shared_ptr<IVImage>> given;
    for (const auto &image : images)
        given.insert(image->fsRef(), image);
    connect(m_whole.get(), &ImageArrangement::imagesChanged, this,
        [this, given](ImageList added, ImageList updated, ImageList removed) mutable {
            const auto isForeign = [this](const auto &image) {
                return !m_rules.numbers.contains(image->fsRef());
            };
            for (ImageList *list : {&added, &updated, &removed})
                list->removeIf(isForeign);
            // The other one tells only of its own images. One that was there before them gives way.
            for (const auto &image : std::as_const(added)) {
                if (const auto before = given.take(image->fsRef()); before && before != image)
                    removed.append(before);
            }
            change(added, updated, removed);
        });
    m_rules.order = {SortKey::Manual};
    setNumbers(images);
    change(images, {}, {});
}

int ImageArrangement::indexOf(const std::shared_ptr<IVImage> &image) const
{
    return image ? m_arranged.indexOf(image->fsRef()) : -1;
}

bool ImageArrangement::isFilling() const
{
    const auto isRead = [](const auto &directory) {
        return directory->state() == FolderState::Unread || directory->state() == FolderState::Reading;
    };
    const auto adds = [](const ArrangedImages::Change &change) { return !change.added.isEmpty(); };
    return std::ranges::any_of(m_directories, isRead)
        || std::ranges::any_of(m_running.changes + m_waiting.changes, adds);
}

void ImageArrangement::removeAll()
{
    withdrawWork();
    IVDirectoryRoot::sharedRoot().discard(std::exchange(m_waiting, {}));
    take({.images = {}, .shown = {.removed = images()}, .numbers = m_rules.numbers}, false);
}

void ImageArrangement::change(const ImageList &added, const ImageList &updated, const ImageList &removed)
{
    // A folder is read in portions, and in no order. What is new in it later comes behind.
    if (!added.isEmpty() && !isFilling())
        ++m_rules.last;
    m_waiting.changes.append({added, updated, removed});
    arrangeNext();
}

void ImageArrangement::hideFailedImages()
{
    const QSet<KXFSRef> hidden = BrowserPrefs::sharedPrefs().hideUnknownImages()
        ? IVDirectoryRoot::sharedRoot().allFailedImages()
        : QSet<KXFSRef>();
    if (std::exchange(m_rules.hidden, hidden) != hidden)
        change({}, {}, {});
}

void ImageArrangement::setOrder(SortOrder order)
{
    order.ascending |= order.key == SortKey::Manual; // which has no direction
    // Choosing the random order again shuffles again.
    if (order == m_rules.order && order.key != SortKey::Shuffle)
        return;
    const SortKey before = std::exchange(m_rules.order, order).key;
    if (before != order.key || order.key == SortKey::Shuffle) {
        readPlaces();
        // What nobody has moved yet stays as it is.
        setNumbers(order.key == SortKey::Manual && m_rules.places.isEmpty() ? m_arranged.all() : ImageList());
    }
    startOver();
}

void ImageArrangement::readPlaces()
{
    m_rules.places.clear();
    if (m_rules.order.key == SortKey::Manual && !m_directories.isEmpty())
        m_rules.places = IVDirectoryRoot::sharedRoot().manualOrders().places(pathsOf(m_directories));
}

void ImageArrangement::setNumbers(const ImageList &images)
{
    m_rules.numbers.clear();
    for (const auto &image : images) {
        const auto number = double(m_rules.numbers.size());
        m_rules.numbers.insert(image->fsRef(), number);
    }
}

void ImageArrangement::setFilter(const SearchEngine &filter, const ImageList &chosen)
{
    m_rules.filter = filter;
    m_rules.edited.clear();
    m_rules.chosen.clear();
    for (const auto &image : chosen)
        m_rules.chosen.insert(image->fsRef());
    startOver();
}

void ImageArrangement::noteEdits(const QSet<KXFSRef> &files)
{
    m_rules.edited += files;
    filterEdited();
}

// Those that nobody uses any more. They keep their places.
void ImageArrangement::filterEdited()
{
    if (!m_rules.filter.isFilterEnabled())
        m_rules.edited.clear();
    const ImagesInUse &inUse = IVDirectoryRoot::sharedRoot().imagesInUse();
    QSet<KXFSRef> left;
    for (const KXFSRef &file : std::as_const(m_rules.edited)) {
        if (!inUse.contains(file))
            left.insert(file);
    }
    if (left.isEmpty())
        return;
    m_rules.edited -= left;
    m_waiting.changes.append({.edited = left});
    arrangeNext();
}

void ImageArrangement::rearrange()
{
    if (m_rules.order.key == SortKey::Shuffle)
        m_rules.numbers.clear();
    m_rules.edited.clear();
    startOver();
}

bool ImageArrangement::moveImages(const ImageList &images, int index)
{
    ImageList list = m_arranged.visible();
    const QSet<std::shared_ptr<IVImage>> moved(images.begin(), images.end());
    const auto isMoved = [&](const auto &image) { return moved.contains(image); };
    index = std::clamp<int>(index, 0, list.size());
    index -= std::count_if(list.begin(), list.begin() + index, isMoved);
    list.removeIf(isMoved);
    list = list.first(index) + images + list.sliced(index);
    if (list == m_arranged.visible())
        return false;

    list = withHiddenImages(list, moved);
    m_rules.order = {SortKey::Manual};
    if (m_directories.isEmpty()) {
        setNumbers(list);
        startOver();
        return true;
    }
    std::vector<std::filesystem::path> paths;
    for (const auto &image : std::as_const(list))
        paths.push_back(image->path());
    IVDirectoryRoot::sharedRoot().setManualOrder(pathsOf(m_directories), paths);
    return true;
}

// Those that are not shown stay behind the one that they stood behind: the user has put them there.
ImageList ImageArrangement::withHiddenImages(
    const ImageList &shown, const QSet<std::shared_ptr<IVImage>> &moved) const
{
    QHash<KXFSRef, ImageList> followers;
    KXFSRef leader;
    for (const auto &image : m_arranged.all()) {
        if (indexOf(image) < 0)
            followers[leader].append(image);
        else if (!moved.contains(image))
            leader = image->fsRef();
    }
    ImageList all = followers.take({});
    for (const auto &image : shown) {
        all.append(image);
        all += followers.take(image->fsRef());
    }
    return all;
}

void ImageArrangement::startOver()
{
    withdrawWork();
    m_waiting.isNewOrder = true;
    arrangeNext();
    Q_EMIT scanStateChanged();
}

void ImageArrangement::withdrawWork()
{
    if (!m_worker)
        return;
    std::exchange(m_worker, {})->request_stop();
    m_waiting = {m_running.changes + m_waiting.changes, m_running.isNewOrder || m_waiting.isNewOrder};
    m_running = {};
}

bool ImageArrangement::isQuick() const
{
    qsizetype toPlace = m_waiting.isNewOrder || m_waiting.isEmpty() ? m_arranged.size() : 0;
    for (const ArrangedImages::Change &change : m_waiting.changes)
        toPlace += change.added.size() + change.updated.size() + change.edited.size();
    return std::max(m_arranged.size(), toPlace) <= immediateCount
        && (toPlace == 0 || m_rules.cost() == FileCost::Nothing);
}

void ImageArrangement::arrangeNext()
{
    if (m_worker || (m_waiting.isEmpty() && !m_arranged.hasEstimates()))
        return;
    const bool isQuick = this->isQuick();
    m_running = std::exchange(m_waiting, {});
    auto arrange = [before = m_arranged, work = m_running, rules = m_rules,
                       &crew = IVDirectoryRoot::sharedRoot().crew()](const std::stop_token &stop) {
        return work.isEmpty() ? before.refined(rules, crew, stop)
                              : before.changed(work.changes, work.isNewOrder, rules, crew, stop);
    };
    if (isQuick)
        return finish(arrange({}));
    // Whoever asks the worker to stop does so on the main thread, and the destructor does.
    m_worker = IVDirectoryRoot::sharedRoot().readers().addHighPriorityOperation(
        [this, arrange](const std::stop_token &stop) {
            onMainThread([this, stop, step = arrange(stop)]() mutable {
                if (!stop.stop_requested())
                    finish(std::move(step));
            });
        });
}

void ImageArrangement::finish(ArrangedImages::Step step)
{
    const bool wasFilling = isFilling();
    m_worker.reset();
    take(std::move(step), std::exchange(m_running, {}).isNewOrder);
    arrangeNext();
    if ((wasFilling && !isFilling()) || !isBusy())
        Q_EMIT scanStateChanged();
}

void ImageArrangement::take(ArrangedImages::Step step, bool isNewOrder)
{
    m_rules.numbers.swap(step.numbers);
    std::swap(m_arranged, step.images);
    const ArrangedImages::Change &shown = step.shown;
    if (!shown.added.isEmpty() || !shown.updated.isEmpty() || !shown.removed.isEmpty())
        Q_EMIT imagesChanged(shown.added, shown.updated, shown.removed, step.images.visible(), isNewOrder);
    if (isNewOrder || step.isShuffled)
        Q_EMIT orderChanged(isNewOrder);
    // One by one, many would hold up the main thread.
    if (step.images.size() > immediateCount)
        IVDirectoryRoot::sharedRoot().discard(std::move(step));
}
