#pragma once

#include <filesystem>
#include <vector>

#include <QList>
#include <QString>

// Has the user's mail program open a new message.
namespace MailComposer {

enum class Client { Default = 0, Thunderbird = 6 };

QList<Client> installedClients();
QString nameOf(Client client);

// For workers: it takes some seconds at worst. False when no program took the message.
bool compose(Client client, const QString &subject, const std::vector<std::filesystem::path> &attachments);

} // namespace MailComposer
