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
        {10, SortKey::Tags, "sortByTags", "Tags"},
        {11, SortKey::Keywords, "sortByKeywords", "Keywords"},
        {5, SortKey::Manual, "sortManually", "Manually"},
        {4, SortKey::Shuffle, "sortRandomly", "Randomly"},
    };
    return choices;
}

SortOrder ImageSorting::sortOrder() const
{
    return {std::ranges::find(choices(), m_type(), &Choice::tag)->key, m_ordering() == ascending};
}

// Orders that the menu doesn't offer stay with their list.
void ImageSorting::setSortOrder(const SortOrder &order)
{
    const auto choice = std::ranges::find(choices(), order.key, &Choice::key);
    if (choice == choices().end())
        return;
    m_type.set(choice->tag);
    m_ordering.set(order.ascending ? ascending : descending);
    Q_EMIT changed();
}

void ImageSorting::follow(IVObjectsController &list)
{
    list.setSortOrder(sortOrder());
    connect(this, &ImageSorting::changed, &list, [this, &list] { list.setSortOrder(sortOrder()); });
    connect(&list, &IVObjectsController::orderChanged, this, [this, &list] {
        if (list.sortOrder() != sortOrder())
            setSortOrder(list.sortOrder());
    });
}

void ImageSorting::addCommands(CommandTarget &target)
{
    for (const Choice &choice : choices()) {
        // Random once more is another order.
        target
            .addCommand(choice.command,
                [this, key = choice.key] {
                    setSortOrder({key, sortOrder().ascending});
                })
            .checked = [this, key = choice.key] { return sortOrder().key == key; };
    }
    const auto addDirection = [&](const QString &name, bool isAscending) {
        target.addCommand(name,
                  [=, this] {
                      setSortOrder({sortOrder().key, isAscending});
                  })
            .checked = [=, this] { return sortOrder().ascending == isAscending; };
    };
    addDirection("sortAscending", true);
    addDirection("sortDescending", false);
}
