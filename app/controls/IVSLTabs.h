#pragma once

#include "IVSLControl.h"

#include <functional>

class QStackedWidget;
class QTabBar;

// Tabs whose owner may refuse a switch, say while a page holds something that can't be left so.
class IVSLTabs : public IVSLControl {
public:
    IVSLTabs();

    void addTab(const QString &name, QWidget *page);
    int value() const;

    std::function<bool(int index)> shouldSelectTab = [](int) { return true; };

private:
    QTabBar *const m_bar;
    QStackedWidget *const m_pages;
};
