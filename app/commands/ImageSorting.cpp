#include "ImageSorting.h"

#include "CommandTarget.h"
#include "IVObjectsController.h"

#include <algorithm>

namespace {

constexpr int ascending = 100;
constexpr int descending = 101;

} // namespace

const std::vector<ImageSorting::Choice> &ImageSorting::choices()
{
    static const std::vector<Choice> choices{
        {1, SortKey::Name, "sortByName", "Name"},
        {3, SortKey::FileDate, "sortByFileDate", "File Date"},
        {8, SortKey::ExifDate, "sortByExifDate", "Date Taken"},
        {2, SortKey::Size, "sortBySize", "Size"},
        {9, SortKey::Type, "sortByType", "Kind"},
        {7, SortKey::Rating, "sortByRating", "Rating"},
        {6, SortKey::Label, "sortByLabel", "Label"},
        {10, SortKey::Tags, "sortByTags", "Color Tags"},
        {11, SortKey::Keywords, "sortByKeywords", "Keywords"},
        {5, SortKey::Manual, "sortManually", "Manually"},
        {4, SortKey::Shuffle, "sortRandomly", "Randomly"},
    };
    return choices;
}

SortOrder ImageSorting::sortOrder() const
{
    const SortKey key = std::ranges::find(choices(), m_type(), &Choice::tag)->key;
    return {key, key == SortKey::Manual || m_ordering() == ascending};
}

bool ImageSorting::isAscending() const
{
    return m_orderOfList ? m_orderOfList->ascending : m_ordering() == ascending;
}

// Orders that the menu doesn't offer stay with their list, and no key is ticked meanwhile.
void ImageSorting::setSortOrder(const SortOrder &order)
{
    const auto choice = std::ranges::find(choices(), order.key, &Choice::key);
    m_orderOfList = choice == choices().end() ? std::optional(order) : std::nullopt;
    if (m_orderOfList)
        return;
    m_type.set(choice->tag);
    if (hasDirection()) // the next key finds that of the last one
        m_ordering.set(order.ascending ? ascending : descending);
    Q_EMIT changed();
}

void ImageSorting::follow(IVObjectsController &list)
{
    list.setSortOrder(sortOrder());
    connect(this, &ImageSorting::changed, &list, [this, &list] { list.setSortOrder(sortOrder()); });
    // A new filter is no new order.
    connect(&list, &IVObjectsController::orderChanged, this, [this, &list, known = sortOrder()]() mutable {
        const SortOrder &order = list.sortOrder();
        if (std::exchange(known, order) != order && order != tickedOrder())
            setSortOrder(order);
    });
}

void ImageSorting::addCommands(CommandTarget &target)
{
    for (const Choice &choice : choices()) {
        const SortKey key = choice.key;
        Command &command = target.addCommand(choice.command, [=, this] { sortBy(key); });
        command.checked = [=, this] { return tickedOrder().key == key; };
    }
    for (const bool isAscending : {true, false}) {
        Command &command = target.addCommand(
            isAscending ? "sortAscending" : "sortDescending", [=, this] { sortOrdering(isAscending); },
            [this] { return hasDirection(); });
        command.checked = [=, this] { return hasDirection() && this->isAscending() == isAscending; };
    }
}

// Random once more is another order.
void ImageSorting::sortBy(SortKey key)
{
    if (key != tickedOrder().key || key == SortKey::Shuffle)
        setSortOrder({key, isAscending()});
}

void ImageSorting::sortOrdering(bool isAscending)
{
    if (isAscending != this->isAscending())
        setSortOrder({sortOrder().key, isAscending});
}
