#pragma once

#include "KXPreferencePane.h"
#include "WebAccountObject.h"

class QListWidget;
class QToolButton;
class QVBoxLayout;

// The list of accounts, and the settings of the selected one.
class WebAccountsPreferencePane : public KXPreferencePane {
    Q_OBJECT
public:
    WebAccountsPreferencePane();

private:
    QLayout *makeButtons();
    void fillList();
    void showSettings();
    QWidget *makeSettings(const WebAccountObject &account);

    QList<WebAccountObject> m_accounts; // as listed
    QListWidget *const m_list;
    QToolButton *const m_remove;
    QVBoxLayout *const m_side;
    QWidget *m_settings = nullptr;
};
