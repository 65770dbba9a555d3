#include "WebAccountsPreferencePane.h"

#include "ServiceOptionFields.h"
#include "SignInPanel.h"
#include "WebAccountsPrefs.h"
#include "icon.h"
#include "settingControls.h"
#include "sharingLabels.h"
#include "text.h"
#include "theme.h"

#include <algorithm>

#include <QBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QToolButton>

WebAccountsPreferencePane::WebAccountsPreferencePane()
    : m_list(new QListWidget)
    , m_remove(new QToolButton)
    , m_side(new QVBoxLayout)
{
    m_list->setFixedSize(240, 240);
    m_list->setAccessibleName(text("Web Accounts"));
    m_list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    auto *left = new QVBoxLayout;
    left->addWidget(m_list);
    left->addLayout(makeButtons());
    m_side->addStrut(300);
    auto *row = new QHBoxLayout(this);
    row->addLayout(left);
    row->addSpacing(look::spacing);
    row->addLayout(m_side, 1);

    connect(m_list, &QListWidget::currentRowChanged, this, &WebAccountsPreferencePane::showSettings);
    connect(&WebAccountsPrefs::sharedPrefs().setting(), &SettingBase::changed, this,
        &WebAccountsPreferencePane::fillList);
    fillList();
    showSettings();
}

QLayout *WebAccountsPreferencePane::makeButtons()
{
    auto *add = new QToolButton;
    add->setIcon(icon("plus"));
    add->setToolTip(text("Add Account"));
    add->setPopupMode(QToolButton::InstantPopup);
    add->setMenu(new QMenu(add));
    for (const WebService &service : WebService::all()) {
        add->menu()->addAction(icon(service.icon), service.name, this, [this, &service] {
            (new SignInPanel(WebAccountsPrefs::sharedPrefs().newAccount(service.name), this))->open();
        });
    }
    m_remove->setIcon(icon("minus"));
    m_remove->setToolTip(text("Remove Account"));
    connect(m_remove, &QToolButton::clicked, this, [this] {
        WebAccountsPrefs::sharedPrefs().removeAccount(WebAccountObject(m_accounts[m_list->currentRow()]));
    });

    auto *row = new QHBoxLayout;
    row->addWidget(add);
    row->addWidget(m_remove);
    row->addStretch();
    return row;
}

// While the same accounts are there, the settings stay: the user may be typing in them.
void WebAccountsPreferencePane::fillList()
{
    const QList<WebAccountObject> accounts = WebAccountsPrefs::sharedPrefs().accounts();
    const auto name = &WebAccountObject::displayName;
    const bool isSame = std::ranges::equal(accounts, m_accounts, {}, name, name);
    const bool hasGrown = !m_accounts.isEmpty() && accounts.size() > m_accounts.size();
    m_accounts = accounts;
    if (isSame)
        return;
    const int last = int(accounts.size()) - 1;
    const int row = hasGrown ? last : std::min(std::max(m_list->currentRow(), 0), last);
    {
        const QSignalBlocker whileFilling(m_list);
        m_list->clear();
        for (const WebAccountObject &account : accounts) {
            const WebService *service = WebService::named(account.name);
            new QListWidgetItem(icon(service ? service->icon : "tb_email"), account.displayName(), m_list);
        }
        m_list->setCurrentRow(row);
    }
    showSettings();
}

void WebAccountsPreferencePane::showSettings()
{
    const int row = m_list->currentRow();
    m_remove->setEnabled(row >= 0);
    delete m_settings;
    m_settings = row >= 0 ? makeSettings(m_accounts[row])
                          : wrappedLabel(text("Add an account to publish photos on the web."));
    m_side->addWidget(m_settings, 0, Qt::AlignTop);
}

QWidget *WebAccountsPreferencePane::makeSettings(const WebAccountObject &account)
{
    auto *view = new QWidget;
    auto *form = new settingControls::Form;
    view->setLayout(form);
    form->setContentsMargins({});
    form->addRow(wrappedLabel(text("%1 account %2 is enabled.", {account.name, account.username()})));
    const WebService *service = WebService::named(account.name);
    if (!service)
        return view;

    const auto change = [account](const QString &key, const QString &value) {
        WebAccountsPrefs::sharedPrefs().change(account, {{key, value}});
    };
    ServiceOptionFields(*service, *form, change).show(account.info);
    if (service->has(WebService::KeepsPlainFiles)) {
        auto *folder = new QLineEdit(account.info.value("albumsFolder").toString());
        connect(folder, &QLineEdit::textEdited, this, [account](const QString &path) {
            WebAccountsPrefs::sharedPrefs().change(
                account, {{"albumsFolder", path}, {"albums", QVariantList()}});
        });
        form->addRow(text("Folder of albums:"), folder);
    }
    return view;
}
