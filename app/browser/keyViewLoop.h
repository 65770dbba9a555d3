#pragma once

#include <QWidget>

enum class TabDirection { Forward, Backward };

// Gives the focus to what the Tab key reaches next: through these panes in their order and round again,
// leaving out what is not shown. False when there is nothing to reach.
bool focusNextKeyView(const QWidgetList &panes, TabDirection direction);
