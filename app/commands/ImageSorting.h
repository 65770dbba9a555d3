#pragma once

#include "ImageArrangement.h"
#include "SharedPrefs.h"
#include "numberSettings.h"

class CommandTarget;
class IVObjectsController;

// The order of the images in all windows, as the Sort By menu says. Lists that follow it may be put in
// another order by the user; then all are.
class ImageSorting : public QObject, public SharedPrefs<ImageSorting> {
    Q_OBJECT
public:
    // The Sort By menu, in this order.
    struct Choice {
        int tag; // as the setting has it
        SortKey key;
        QString command;
        const char *title;
    };
    static const std::vector<Choice> &choices();

    SortOrder sortOrder() const;
    void setSortOrder(const SortOrder &order);
    void follow(IVObjectsController &list);

    // One for each choice, "sortAscending" and "sortDescending".
    void addCommands(CommandTarget &target);

Q_SIGNALS:
    void changed();

private:
    SortOrder tickedOrder() const { return m_orderOfList.value_or(sortOrder()); }
    bool hasDirection() const { return tickedOrder().key != SortKey::Manual; }
    bool isAscending() const; // or will be again, once there is a direction
    void sortBy(SortKey key);
    void sortOrdering(bool isAscending);

    std::optional<SortOrder> m_orderOfList; // by a column that the menu doesn't offer
    ChoiceSetting<int> m_type{"SelectedSortType", 1, 1, 11};
    ChoiceSetting<int> m_ordering{"SelectedSortOrdering", 100, 100, 101};
};
