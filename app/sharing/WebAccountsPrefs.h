#pragma once

#include "RAOperationQueue.h"
#include "Setting.h"
#include "SharedPrefs.h"
#include "WebAccountObject.h"

// The user's web accounts, in the order added. Every change is stored at once. Main thread only.
class WebAccountsPrefs : public SharedPrefs<WebAccountsPrefs> {
public:
    ~WebAccountsPrefs();

    QList<WebAccountObject> accounts() const;
    QList<WebAccountObject> accountsWithName(const QString &name) const;
    bool contains(const WebAccountObject &account) const;
    WebAccountObject present(const WebAccountObject &account) const; // with what has changed since the copy
    const SettingBase &setting() const { return m_stored; } // tells of changes

    WebAccountObject newAccount(const QString &name); // not yet in the list
    void addAccount(const WebAccountObject &account); // unless it is there
    // Sets these values of a listed account, and leaves its others.
    void change(const WebAccountObject &account, const QVariantMap &values);
    // Its credentials leave the keyring as well, listed or not.
    void removeAccount(const WebAccountObject &account);

private:
    void saveAccounts(const QList<WebAccountObject> &accounts);

    Setting<QVariantList> m_stored{"WebAccounts"};
    qint64 m_lastNumber = 0;
    RAOperationQueue m_keyring{1};
};
