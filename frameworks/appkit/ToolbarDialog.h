#pragma once

#include <QDialog>

class QListWidget;
class ToolbarController;
struct ToolbarItem;

// Lists all items of a toolbar. Checked ones stand in it, in this order; every change shows there at once.
class ToolbarDialog : public QDialog {
    Q_OBJECT

public:
    explicit ToolbarDialog(ToolbarController &toolbar);

private:
    QLayout *makeControls();
    void showItems();
    void addItem(const ToolbarItem &item, Qt::CheckState state);
    void moveCurrent(int rows);
    void apply();

    ToolbarController &m_toolbar;
    QListWidget *m_items;
};
