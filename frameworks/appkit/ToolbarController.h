#pragma once

#include <functional>
#include <map>

#include <QToolBar>

#include "Setting.h"

class QMenu;
class QWidgetAction;

// Sends a command, and is grey while nobody takes it.
struct ToolbarButton {
    QString command;
    QString icon;
    QString title;
    std::function<void(QMenu &)> fillMenu = {}; // for a button that opens a menu instead
};

// Buttons that stand close together, or a view of the window's own. With neither, the item is a space that
// takes the room left.
struct ToolbarItem {
    QString identifier;
    QString title;
    QList<ToolbarButton> buttons = {};
    std::function<QWidget *()> makeView = {}; // asked once, when the item first shows
};

struct ToolbarDefinition {
    QString identifier; // the user's arrangement is kept under this name
    QList<ToolbarItem> items;
    QStringList standardItems; // shown until the user chooses others
};

// A toolbar that the user arranges. All windows with the same toolbar show the same arrangement.
class ToolbarController : public QToolBar {
    Q_OBJECT

public:
    explicit ToolbarController(const ToolbarDefinition &definition, QWidget *parent = nullptr);

    const QList<ToolbarItem> &allItems() const { return m_definition.items; }
    QStringList items() const { return m_items(); }
    void setItems(const QStringList &identifiers) { m_items.set(identifiers); }
    Qt::ToolButtonStyle style() const;
    void setStyle(Qt::ToolButtonStyle style) { m_style.set(style); }
    void useStandard();

    // Lets the user rearrange the toolbar.
    void customize();

private:
    void contextMenuEvent(QContextMenuEvent *event) override;
    void arrange();
    QAction *actionFor(const ToolbarItem &item);
    QWidget *makeView(const ToolbarItem &item);
    QWidget *makeButton(const ToolbarButton &button);
    void validate();

    const ToolbarDefinition m_definition;
    Setting<QStringList> m_items;
    Setting<int> m_style;
    std::map<QString, QWidgetAction *> m_actions;
    std::map<QAction *, QString> m_commands;
};
