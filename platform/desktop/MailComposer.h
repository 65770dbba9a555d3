#pragma once

#include <filesystem>
#include <functional>
#include <vector>

#include <QList>
#include <QString>

// Has the user's mail program open a new message.
namespace MailComposer {

enum class Client { Default = 0, Thunderbird = 6 };

QList<Client> installedClients();
QString nameOf(Client client);
bool isInstalled(Client client); // the default one: as far as the desktop tells

// Main thread only. Tells when no program takes the message, which may be known only after a while.
void compose(Client client, const QString &subject, const std::vector<std::filesystem::path> &attachments,
    const std::function<void()> &failed);

} // namespace MailComposer
