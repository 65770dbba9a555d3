#pragma once

#include <stop_token>

#include <QString>

// Passwords and tokens in the desktop's keyring. For workers: a call waits while the user unlocks it. Without
// a secret service, and after a stop, all of them throw std::runtime_error.
namespace SecretStore {

struct Item {
    QString service;
    QString account;
};

QByteArray lookUp(const Item &item, const std::stop_token &stop); // empty when there is none
void store(const Item &item, const QByteArray &secret, const std::stop_token &stop); // empty removes it

} // namespace SecretStore
