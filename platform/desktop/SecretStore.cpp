#include "SecretStore.h"

#include "glibObjects.h"
#include "text.h"

#include <functional>
#include <future>
#include <mutex>
#include <thread>

#include <libsecret/secret.h>

namespace {

using Call = std::function<QByteArray(GHashTable *attributes, GError **error)>;

QByteArray carryOut(const SecretStore::Item &item, const Call &call)
{
    QByteArray service = item.service.toUtf8();
    QByteArray account = item.account.toUtf8();
    const std::unique_ptr<GHashTable, decltype(&g_hash_table_unref)> attributes(
        g_hash_table_new(g_str_hash, g_str_equal), g_hash_table_unref);
    g_hash_table_insert(attributes.get(), const_cast<char *>("service"), service.data());
    g_hash_table_insert(attributes.get(), const_cast<char *>("account"), account.data());

    GError *error = nullptr;
    const QByteArray answer = call(attributes.get(), &error);
    if (error) {
        secret_service_disconnect(); // or one that was restarted would never be found
        g_prefix_error(&error, "%s ", qUtf8Printable(text("The desktop's keyring can't be used.")));
    }
    throwIfSet(error);
    return answer;
}

// A call that is cancelled while the keyring asks for its password may end the keyring, and never returns. So
// each goes on, and who waits for it gives up. They follow one another: what somebody removes after giving up
// stays removed.
QByteArray askKeyring(const SecretStore::Item &item, const std::stop_token &stop, const Call &call)
{
    static std::mutex mutex;
    static std::shared_future<void> last;

    std::packaged_task<QByteArray()> task([=] { return carryOut(item, call); });
    std::future<QByteArray> answer = task.get_future();
    std::promise<void> end;
    {
        const std::lock_guard lock(mutex);
        const auto before = std::exchange(last, end.get_future().share());
        std::thread([=, task = std::move(task), end = std::move(end)]() mutable {
            if (before.valid())
                before.wait();
            if (!stop.stop_requested())
                task();
            end.set_value();
        }).detach();
    }
    while (answer.wait_for(std::chrono::milliseconds(50)) != std::future_status::ready) {
        if (stop.stop_requested())
            throw std::runtime_error("Nobody waits for the keyring any more");
    }
    return answer.get();
}

const SecretSchema *keyringSchema()
{
    static const SecretSchema schema = [] {
        SecretSchema made{};
        made.name = "org.vosk.vosk.Secret";
        made.flags = SECRET_SCHEMA_DONT_MATCH_NAME;
        made.attributes[0] = {"service", SECRET_SCHEMA_ATTRIBUTE_STRING};
        made.attributes[1] = {"account", SECRET_SCHEMA_ATTRIBUTE_STRING};
        return made;
    }();
    return &schema;
}

void setStayedLocked(GError **error)
{
    g_set_error_literal(error, G_IO_ERROR, G_IO_ERROR_FAILED, qUtf8Printable(text("It stayed locked.")));
}

} // namespace

QByteArray SecretStore::lookUp(const Item &item, const std::stop_token &stop)
{
    return askKeyring(item, stop, [](GHashTable *attributes, GError **error) {
        char *found = secret_password_lookupv_sync(keyringSchema(), attributes, nullptr, error);
        const QByteArray secret = found;
        const bool seemsMissing = !found && !*error;
        secret_password_free(found);
        if (!seemsMissing)
            return secret;
        // So does an item that the user wouldn't unlock.
        GList *locked =
            secret_password_searchv_sync(keyringSchema(), attributes, SECRET_SEARCH_NONE, nullptr, error);
        if (locked)
            setStayedLocked(error);
        g_list_free_full(locked, g_object_unref);
        return secret;
    });
}

void SecretStore::store(const Item &item, const QByteArray &secret, const std::stop_token &stop)
{
    // Removing passes over locked items without a word. Looking one up unlocks it.
    if (secret.isEmpty())
        lookUp(item, stop);
    askKeyring(item, stop, [=](GHashTable *attributes, GError **error) {
        if (secret.isEmpty()) {
            secret_password_clearv_sync(keyringSchema(), attributes, nullptr, error);
            return QByteArray();
        }
        const bool isStored = secret_password_storev_sync(keyringSchema(), attributes,
            SECRET_COLLECTION_DEFAULT, qUtf8Printable(item.service), secret.constData(), nullptr, error);
        if (!isStored && !*error)
            setStayedLocked(error);
        return QByteArray();
    });
}
