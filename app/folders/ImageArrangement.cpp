#include "ImageArrangement.h"

#include "BrowserPrefs.h"
#include "IVDirectoryRoot.h"
#include "onMainThread.h"

#include <algorithm>

#include <QPointer>
#include <QRandomGenerator>

namespace {

constexpr int immediateCount = 500; // so many names are sorted before anybody notices
constexpr int metadataCount = 500; // people see every so many images find their final places

ImageList take(ImageList &images, qsizetype count)
{
    ImageList taken = images.mid(0, count);
    images.remove(0, taken.size());
    return taken;
}

void removeFrom(PlacedImages &placed, const QSet<std::shared_ptr<IVImage>> &images)
{
    std::erase_if(placed, [&](const auto &known) { return images.contains(known->image); });
}

QSet<std::shared_ptr<IVImage>> setOf(const ImageList &images)
{
    return {images.begin(), images.end()};
}

} // namespace

// Some images on their way to their places.
struct ImageArrangement::Work {
    ImageList images;
    SortOrder order;
    SearchEngine filter;
    QSet<KXFSRef> chosen;
    QHash<KXFSRef, double> numbers;
    bool isEstimate = false;
    bool isNewOrder = false;
    bool isOutdated = false; // some of the images are gone
    bool isRepeated = false; // some of the images have a place already
    std::atomic<bool> isWithdrawn = false;

    PlacedImages placed;

    FileCost cost() const { return std::max(order.cost(), filter.cost()); }
    void run();
    bool isMatch(const IVImage &image) const;
};

void ImageArrangement::Work::run()
{
    placed.reserve(images.size());
    for (const auto &image : std::as_const(images)) {
        if (isWithdrawn)
            return;
        placed.push_back(std::make_unique<PlacedImage>(image, order, isEstimate));
        PlacedImage &last = *placed.back();
        last.isMatch = isMatch(*image);
        if (!numbers.isEmpty())
            last.number = numbers.value(image->fsRef());
    }
    std::ranges::sort(placed, ComesBefore{order.ascending});
}

bool ImageArrangement::Work::isMatch(const IVImage &image) const
{
    if (filter.mode == SearchEngine::Selected)
        return chosen.contains(image.fsRef());
    return !filter.isImageFiltered(image, isEstimate);
}

ImageArrangement::ImageArrangement()
{
    const auto showAgain = [this] { show(); };
    connect(&IVDirectoryRoot::sharedRoot(), &IVDirectoryRoot::failedImagesChanged, this, showAgain);
    connect(&BrowserPrefs::sharedPrefs().hideUnknownImages, &SettingBase::changed, this, showAgain);
}

ImageArrangement::~ImageArrangement()
{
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
    if (!keepsImages)
        removeAll();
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

int ImageArrangement::indexOf(const std::shared_ptr<IVImage> &image) const
{
    return image ? m_positions.value(image->fsRef()).index : -1;
}

// Workers free them: one by one, many would hold up the main thread.
void ImageArrangement::removeAll()
{
    if (m_images.isEmpty())
        return;
    IVDirectoryRoot &root = IVDirectoryRoot::sharedRoot();
    root.discard(std::exchange(m_images, {}));
    root.discard(std::exchange(m_placed, {}));
    root.discard(std::exchange(m_waiting, {}));
    root.discard(std::exchange(m_estimated, {}));
    m_updated.clear();
    if (m_work)
        m_work->isOutdated = true;
    show();
}

void ImageArrangement::change(const ImageList &added, const ImageList &updated, const ImageList &removed)
{
    for (const auto &image : removed) {
        m_images.remove(image);
        m_updated.remove(image);
    }
    for (const auto &image : added)
        m_images.insert(image, false);
    for (const auto &image : updated)
        m_updated.insert(image);
    m_waiting += added + updated;
    if (!removed.isEmpty()) {
        if (m_images.size() == added.size())
            IVDirectoryRoot::sharedRoot().discard(std::exchange(m_placed, {}));
        else
            removeFrom(m_placed, setOf(removed));
        if (m_work)
            m_work->isOutdated = true;
        show();
    }
    arrangeNext();
}

void ImageArrangement::setOrder(const SortOrder &order)
{
    // Choosing the random order again shuffles again.
    if (order == m_order && order.key != SortKey::Shuffle)
        return;
    m_order = order;
    m_numbers.clear();
    if (order.key == SortKey::Manual) {
        for (const auto &placed : m_placed)
            m_numbers.insert(placed->image->fsRef(), double(m_numbers.size()));
    }
    startOver();
}

void ImageArrangement::setFilter(const SearchEngine &filter, const ImageList &chosen)
{
    m_filter = filter;
    m_chosen.clear();
    for (const auto &image : chosen)
        m_chosen.insert(image->fsRef());
    startOver();
}

void ImageArrangement::rearrange()
{
    if (m_order.key == SortKey::Shuffle)
        m_numbers.clear();
    startOver();
}

void ImageArrangement::moveImages(const ImageList &images, int index)
{
    ImageList list = m_visible;
    const QSet<std::shared_ptr<IVImage>> moved = setOf(images);
    const auto isMoved = [&](const auto &image) { return moved.contains(image); };
    index = std::clamp<int>(index, 0, list.size());
    index -= std::count_if(list.begin(), list.begin() + index, isMoved);
    list.removeIf(isMoved);
    for (const auto &image : images)
        list.insert(index++, image);
    if (list == m_visible)
        return;

    // Those that are not shown follow as they are.
    for (const auto &placed : m_placed) {
        if (indexOf(placed->image) < 0)
            list.append(placed->image);
    }
    m_order = {SortKey::Manual};
    m_numbers.clear();
    for (const auto &image : std::as_const(list))
        m_numbers.insert(image->fsRef(), double(m_numbers.size()));
    for (const auto &placed : m_placed)
        placed->number = m_numbers.value(placed->image->fsRef());
    std::ranges::sort(m_placed, ComesBefore());
    withdrawWork();
    show({}, true);
    arrangeNext();
}

void ImageArrangement::startOver()
{
    withdrawWork();
    m_waiting = m_images.keys();
    m_estimated.clear();
    m_isNewOrder = true;
    arrangeNext();
}

void ImageArrangement::withdrawWork()
{
    if (!m_work)
        return;
    m_work->isWithdrawn = true;
    m_isNewOrder |= m_work->isNewOrder;
    m_waiting += m_work->images;
    m_work.reset();
}

void ImageArrangement::arrangeNext()
{
    const std::shared_ptr<Work> work = m_work ? nullptr : nextWork();
    if (!work)
        return;
    if (work->cost() == FileCost::Nothing && work->images.size() <= immediateCount) {
        work->run();
        return place(*work);
    }
    m_work = work;
    IVDirectoryRoot::sharedRoot().readers().addHighPriorityOperation(
        [work, self = QPointer(this)](std::stop_token) {
            work->run();
            onMainThread([work, self] {
                if (!self || self->m_work != work)
                    return;
                self->m_work.reset();
                self->place(*work);
                self->arrangeNext();
            });
        });
}

std::shared_ptr<ImageArrangement::Work> ImageArrangement::nextWork()
{
    const bool isEstimate = !m_waiting.isEmpty() || m_isNewOrder;
    if (!isEstimate && m_estimated.isEmpty())
        return nullptr;
    const auto work = std::make_shared<Work>();
    work->images = isEstimate ? std::exchange(m_waiting, {}) : take(m_estimated, metadataCount);
    work->images.removeIf([&](const auto &image) {
        const auto known = m_images.find(image);
        if (known != m_images.end())
            work->isRepeated |= std::exchange(*known, true);
        return known == m_images.end();
    });
    work->isEstimate = isEstimate;
    work->isNewOrder = std::exchange(m_isNewOrder, false);
    work->order = m_order;
    work->filter = m_filter;
    work->chosen = m_chosen;
    if (m_order.key == SortKey::Manual || m_order.key == SortKey::Shuffle)
        giveNumbers(work->images);
    work->numbers = m_numbers;
    return work;
}

// New images come last in the manual order, and anywhere in the random one.
void ImageArrangement::giveNumbers(const ImageList &images)
{
    const double last = double(m_numbers.size());
    for (const auto &image : images) {
        if (!m_numbers.contains(image->fsRef()))
            m_numbers.insert(image->fsRef(),
                m_order.key == SortKey::Manual ? last : QRandomGenerator::global()->generateDouble());
    }
}

void ImageArrangement::place(Work &work)
{
    if (work.isOutdated)
        std::erase_if(work.placed, [this](const auto &placed) { return !m_images.contains(placed->image); });
    if (work.placed.size() == size_t(m_images.size())) {
        m_placed.swap(work.placed);
        IVDirectoryRoot::sharedRoot().discard(std::exchange(work.placed, {}));
    } else {
        if (work.isRepeated)
            removeFrom(m_placed, setOf(work.images));
        const auto middle = ptrdiff_t(m_placed.size());
        std::ranges::move(work.placed, std::back_inserter(m_placed));
        std::ranges::inplace_merge(m_placed, m_placed.begin() + middle, ComesBefore{m_order.ascending});
    }
    if (work.isEstimate && work.cost() == FileCost::Metadata)
        m_estimated += work.images;

    ImageList updated;
    if (!m_updated.isEmpty()) {
        std::ranges::copy_if(work.images, std::back_inserter(updated),
            [this](const auto &image) { return m_updated.remove(image); });
    }
    show(updated, work.isNewOrder);
}

void ImageArrangement::show(const ImageList &updated, bool isNewOrder)
{
    ImageList before = std::exchange(m_visible, {});
    const bool hidesFailed = BrowserPrefs::sharedPrefs().hideUnknownImages();
    IVDirectoryRoot &root = IVDirectoryRoot::sharedRoot();
    ImageList added;
    ++m_showing;
    m_visible.reserve(m_placed.size());
    m_positions.reserve(m_placed.size());
    for (const auto &placed : m_placed) {
        const KXFSRef &file = placed->image->fsRef();
        if (!placed->isMatch || (hidesFailed && root.hasFailed(file)))
            continue;
        Position &position = m_positions[file];
        if (position.showing == m_showing)
            continue; // folders may overlap, when subfolders are shown with them
        if (position.index < 0)
            added.append(placed->image);
        position = {int(m_visible.size()), m_showing};
        m_visible.append(placed->image);
    }
    ImageList removed;
    if (m_visible.isEmpty() && !before.isEmpty()) {
        removed = before;
        root.discard(std::exchange(m_positions, {}));
    } else if (m_positions.size() > m_visible.size()) {
        std::ranges::copy_if(before, std::back_inserter(removed),
            [this](const auto &image) { return m_positions[image->fsRef()].showing != m_showing; });
        for (const auto &image : std::as_const(removed))
            m_positions.remove(image->fsRef());
    }

    const bool isSameSet = added.isEmpty() && removed.isEmpty();
    if (!isSameSet || !updated.isEmpty())
        Q_EMIT imagesChanged(added, updated, removed, before, isNewOrder);
    if (isNewOrder || (isSameSet && before != m_visible))
        Q_EMIT orderChanged();
    if (m_visible.isEmpty() && !before.isEmpty()) {
        removed.clear(); // it shares the list, whose last owner frees the images
        root.discard(std::move(before));
    }
}
