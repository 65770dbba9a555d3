#include "ToolbarController.h"

#include <QContextMenuEvent>
#include <QHBoxLayout>
#include <QToolButton>
#include <QWidgetAction>

#include "ActionRouter.h"
#include "CommandMenu.h"
#include "ToolbarDialog.h"
#include "icon.h"
#include "text.h"

ToolbarController::ToolbarController(const ToolbarDefinition &definition, QWidget *parent)
    : QToolBar(parent)
    , m_definition(definition)
    , m_items(definition.identifier + " items", definition.standardItems)
    , m_style(definition.identifier + " style", Qt::ToolButtonIconOnly)
{
    setMovable(false);
    connect(&m_items, &SettingBase::changed, this, &ToolbarController::arrange);
    connect(&m_style, &SettingBase::changed, this, [this] { setToolButtonStyle(style()); });
    connect(ActionRouter::sharedRouter(), &ActionRouter::changed, this, &ToolbarController::validate);
    setToolButtonStyle(style());
    arrange();
}

Qt::ToolButtonStyle ToolbarController::style() const
{
    return Qt::ToolButtonStyle(
        std::clamp(m_style(), int(Qt::ToolButtonIconOnly), int(Qt::ToolButtonTextUnderIcon)));
}

void ToolbarController::useStandard()
{
    m_items.reset();
    m_style.reset();
}

void ToolbarController::customize()
{
    auto *dialog = new ToolbarDialog(*this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->open();
}

void ToolbarController::contextMenuEvent(QContextMenuEvent *event)
{
    QMenu menu;
    menu.addAction(text("Customize Toolbar…"), this, &ToolbarController::customize);
    menu.exec(event->globalPos());
}

void ToolbarController::arrange()
{
    clear();
    for (const QString &identifier : items()) {
        const auto item = std::ranges::find(m_definition.items, identifier, &ToolbarItem::identifier);
        if (item != m_definition.items.end())
            addAction(actionFor(*item));
    }
}

QAction *ToolbarController::actionFor(const ToolbarItem &item)
{
    QWidgetAction *&action = m_actions[item.identifier];
    if (!action) {
        action = new QWidgetAction(this);
        action->setDefaultWidget(makeView(item));
    }
    return action;
}

QWidget *ToolbarController::makeView(const ToolbarItem &item)
{
    if (item.makeView)
        return item.makeView();
    auto *group = new QWidget;
    if (item.buttons.isEmpty())
        group->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    auto *row = new QHBoxLayout(group);
    row->setContentsMargins({});
    row->setSpacing(0);
    for (const ToolbarButton &button : item.buttons)
        row->addWidget(makeButton(button));
    return group;
}

QWidget *ToolbarController::makeButton(const ToolbarButton &button)
{
    auto *action = new QAction(icon(button.icon), button.title, this);
    auto *view = new QToolButton;
    view->setDefaultAction(action);
    view->setAutoRaise(true);
    view->setIconSize(iconSize());
    view->setToolButtonStyle(toolButtonStyle());
    connect(this, &QToolBar::toolButtonStyleChanged, view, &QToolButton::setToolButtonStyle);
    if (button.fillMenu) {
        auto *menu = new CommandMenu({}, view);
        button.fillMenu(*menu);
        view->setMenu(menu);
        view->setPopupMode(QToolButton::InstantPopup);
        return view;
    }
    m_commands[action] = button.command;
    connect(action, &QAction::triggered, this,
        [command = button.command] { ActionRouter::sharedRouter()->run(command); });
    return view;
}

// While another window has the focus, the commands would be that window's.
void ToolbarController::validate()
{
    if (!isActiveWindow())
        return;
    for (const auto &[action, command] : m_commands)
        ActionRouter::sharedRouter()->validate(action, command);
}
