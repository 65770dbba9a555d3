#include "ArrangedImages.h"

#include "readFacts.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include <QRandomGenerator>

namespace {

// People see images find their final places every so often. All are merged each time, so of many more is
// read meanwhile.
constexpr std::chrono::milliseconds shortestReading{300};
constexpr std::chrono::microseconds readingForEach{5};

using Rules = ArrangedImages::Rules;

double numberOf(const IVImage &image, const Rules &rules)
{
    if (rules.order.key == SortKey::Shuffle)
        return QRandomGenerator::global()->generateDouble();
    return rules.places.value(QByteArray::fromStdString(image.path()), rules.last);
}

// New images come anywhere in the random order, and last in the manual one.
void giveNumbers(const ImageList &images, Rules &rules)
{
    if (rules.order.key != SortKey::Manual && rules.order.key != SortKey::Shuffle)
        return;
    for (const auto &image : images) {
        if (!rules.numbers.contains(image->fsRef()))
            rules.numbers.insert(image->fsRef(), numberOf(*image, rules));
    }
}

bool passesFilter(const IVImage &image, const Rules &rules, bool isEstimate)
{
    const bool isChosen = rules.filter.mode != SearchEngine::Selected || rules.chosen.contains(image.fsRef());
    return isChosen && !rules.filter.isImageFiltered(image, isEstimate);
}

// Estimates where facts that are needed would have to be read.
PlacedImages place(
    const ImageList &images, const Rules &rules, bool mayRead, FileCrew &crew, const std::stop_token &stop)
{
    mayRead |= rules.cost() != FileCost::Metadata;
    const auto placed = [=](const std::shared_ptr<IVImage> &image, bool isEstimate) {
        const auto made = std::make_shared<PlacedImage>(image, rules.order, isEstimate);
        made->isMatch = passesFilter(*image, rules, isEstimate);
        if (!rules.numbers.isEmpty())
            made->number = rules.numbers.value(image->fsRef());
        return made;
    };
    PlacedImages all;
    all.reserve(images.size());
    ImageList unread;
    for (const auto &image : images) {
        if (stop.stop_requested())
            return {};
        if (rules.cost() == FileCost::Nothing || image->hasFacts())
            all.append(placed(image, false));
        else
            unread.append(image);
    }
    // Estimates ask for attributes too, and each question to another computer takes its time.
    const auto found = std::make_shared<std::vector<std::shared_ptr<PlacedImage>>>(unread.size());
    const auto placeUnread = [=](size_t i) { (*found)[i] = placed(unread[qsizetype(i)], !mayRead); };
    workOn(unread, crew, placeUnread, std::chrono::days(1), stop);
    if (stop.stop_requested())
        return {};
    for (size_t i = 0; i < found->size(); ++i) {
        auto &image = (*found)[i];
        if (!image) { // reading it failed, and would again
            image = placed(unread[qsizetype(i)], true);
            image->isEstimate = false;
        }
        all.append(image);
    }
    std::sort(all.begin(), all.end(), ComesBefore{rules.order.ascending});
    return all;
}

} // namespace

ImageList ArrangedImages::all() const
{
    ImageList images;
    images.reserve(m_placed.size());
    for (const auto &placed : m_placed)
        images.append(placed->image);
    return images;
}

ArrangedImages::Step ArrangedImages::changed(const QList<Change> &changes, bool isNewOrder, Rules rules,
    FileCrew &crew, const std::stop_token &stop) const
{
    ImageSet leaving; // their places
    ImageSet coming; // to a place
    ImageSet updated;
    QSet<KXFSRef> edited;
    for (const Change &change : changes) {
        for (const auto &image : change.added)
            coming.insert(image);
        for (const auto &image : change.updated) {
            leaving.insert(image);
            coming.insert(image);
            updated.insert(image);
        }
        for (const auto &image : change.removed) {
            leaving.insert(image);
            coming.remove(image);
            updated.remove(image);
        }
        edited += change.edited;
    }
    PlacedImages staying = without(leaving);
    ImageList images = coming.values();
    if (isNewOrder) {
        const PlacedImages others = std::exchange(staying, {});
        for (const auto &placed : others) {
            if (!coming.contains(placed->image))
                images.append(placed->image);
        }
    }
    giveNumbers(images, rules);
    Step step = merged(std::move(staying), place(images, rules, false, crew, stop), rules, edited);
    step.shown.updated = updated.values();
    return step;
}

ArrangedImages::Step ArrangedImages::refined(
    const Rules &rules, FileCrew &crew, const std::stop_token &stop) const
{
    ImageList estimated;
    for (const auto &placed : m_placed) {
        if (placed->isEstimate)
            estimated.append(placed->image);
    }
    const auto time = std::chrono::duration_cast<std::chrono::milliseconds>(readingForEach * m_placed.size());
    const ImageList read = readFacts(estimated, crew, std::max(shortestReading, time), stop);
    return merged(without({read.begin(), read.end()}), place(read, rules, true, crew, stop), rules);
}

PlacedImages ArrangedImages::without(const ImageSet &leaving) const
{
    PlacedImages staying = m_placed;
    if (!leaving.isEmpty())
        staying.removeIf([&](const auto &placed) { return leaving.contains(placed->image); });
    return staying;
}

ArrangedImages::Step ArrangedImages::merged(
    PlacedImages staying, const PlacedImages &coming, const Rules &rules, const QSet<KXFSRef> &edited) const
{
    // By numbers, since the list is copied as soon as one of its images may change.
    for (qsizetype i = 0; !edited.isEmpty() && i < staying.size(); ++i) {
        const auto &placed = staying.at(i);
        if (!edited.contains(placed->image->fsRef()))
            continue;
        const auto again = std::make_shared<PlacedImage>(*placed);
        again->isMatch = passesFilter(*placed->image, rules, false);
        staying[i] = again;
    }
    ArrangedImages next;
    next.m_placed.reserve(staying.size() + coming.size());
    std::ranges::merge(std::as_const(staying), coming, std::back_inserter(next.m_placed),
        ComesBefore{rules.order.ascending});
    next.show(rules, *this);

    Step step{.images = next, .shown = {.added = next.missingIn(*this)}, .numbers = rules.numbers};
    if (m_visible.size() + step.shown.added.size() != next.m_visible.size())
        step.shown.removed = missingIn(next);
    else if (step.shown.added.isEmpty())
        step.isShuffled = m_visible != next.m_visible;
    return step;
}

void ArrangedImages::show(const Rules &rules, const ArrangedImages &before)
{
    m_visible.reserve(m_placed.size());
    m_indexes.reserve(m_placed.size());
    for (const auto &placed : std::as_const(m_placed)) {
        m_hasEstimates |= placed->isEstimate;
        const KXFSRef &file = placed->image->fsRef();
        const bool stays = rules.edited.contains(file) && before.indexOf(file) >= 0;
        // Folders may overlap, when subfolders are shown with them.
        if (!(placed->isMatch || stays) || rules.hidden.contains(file) || m_indexes.contains(file))
            continue;
        m_indexes.insert(file, int(m_visible.size()));
        m_visible.append(placed->image);
    }
}

ImageList ArrangedImages::missingIn(const ArrangedImages &other) const
{
    ImageList missing;
    std::ranges::copy_if(m_visible, std::back_inserter(missing),
        [&](const auto &image) { return other.indexOf(image->fsRef()) < 0; });
    return missing;
}
