#include "WebAccountsPrefs.h"

#include "Notifier.h"
#include "WebService.h"
#include "failureReason.h"
#include "onMainThread.h"
#include "text.h"

#include <algorithm>

#include <QDateTime>

namespace {

auto isSameAs(const WebAccountObject &account)
{
    return [&account](const WebAccountObject &other) {
        return other.name == account.name && other.keychainAccountName() == account.keychainAccountName();
    };
}

} // namespace

// Whoever removes an account and quits shall leave no token behind.
WebAccountsPrefs::~WebAccountsPrefs()
{
    m_keyring.waitUntilDone(std::chrono::seconds(5));
}

QList<WebAccountObject> WebAccountsPrefs::accounts() const
{
    QList<WebAccountObject> accounts;
    for (const QVariant &stored : m_stored()) {
        WebAccountObject account{stored.toMap().value("name").toString()};
        if (const WebService *service = WebService::named(account.name))
            account.info = service->defaults();
        account.info.insert(stored.toMap().value("infoDict").toMap());
        accounts.append(account);
    }
    return accounts;
}

QList<WebAccountObject> WebAccountsPrefs::accountsWithName(const QString &name) const
{
    QList<WebAccountObject> found = accounts();
    found.removeIf([&](const WebAccountObject &account) { return account.name != name; });
    return found;
}

bool WebAccountsPrefs::contains(const WebAccountObject &account) const
{
    return std::ranges::any_of(accounts(), isSameAs(account));
}

WebAccountObject WebAccountsPrefs::present(const WebAccountObject &account) const
{
    const QList<WebAccountObject> all = accounts();
    const auto found = std::ranges::find_if(all, isSameAs(account));
    return found == all.end() ? account : *found;
}

// It is named by the second of its making, or the next that is free.
WebAccountObject WebAccountsPrefs::newAccount(const QString &name)
{
    const QDateTime now = QDateTime::currentDateTimeUtc();
    for (const WebAccountObject &account : accounts())
        m_lastNumber = std::max(m_lastNumber, account.keychainAccountName().toLongLong());
    m_lastNumber = std::max(m_lastNumber + 1, QDate(2001, 1, 1).startOfDay(Qt::UTC).secsTo(now));
    return {name,
        {{"date", now}, {"version", VOSK_VERSION}, {"keychainAccountName", QString::number(m_lastNumber)}}};
}

void WebAccountsPrefs::addAccount(const WebAccountObject &account)
{
    if (!contains(account))
        saveAccounts(accounts() + QList{account});
}

void WebAccountsPrefs::change(const WebAccountObject &account, const QVariantMap &values)
{
    QList<WebAccountObject> all = accounts();
    if (const auto found = std::ranges::find_if(all, isSameAs(account)); found != all.end()) {
        found->info.insert(values);
        saveAccounts(all);
    }
}

void WebAccountsPrefs::removeAccount(const WebAccountObject &account)
{
    if (QList<WebAccountObject> all = accounts(); all.removeIf(isSameAs(account)) > 0)
        saveAccounts(all);
    if (!WebService::named(account.name))
        return;
    m_keyring.addOperation([account](const std::stop_token &stop) {
        try {
            account.setCredentials({}, stop);
        } catch (const std::exception &error) {
            onMainThread([name = account.displayName(), reason = failureReason(error)] {
                Notifier::warn(text("The sign-in of “%1” may still be in the keyring.", {name}), reason);
            });
        }
    });
}

void WebAccountsPrefs::saveAccounts(const QList<WebAccountObject> &accounts)
{
    QVariantList list;
    for (const WebAccountObject &account : accounts)
        list.append(QVariantMap{{"name", account.name}, {"infoDict", account.info}});
    m_stored.set(list);
}
