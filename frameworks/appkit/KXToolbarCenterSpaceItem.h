#pragma once

#include <QWidget>

struct ToolbarItem;

// A space in a toolbar, as wide as it takes to bring the next item to the middle.
class KXToolbarCenterSpaceItem : public QWidget {
public:
    // For the items of a toolbar's definition.
    static ToolbarItem item();

private:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void updateWidth();
};
