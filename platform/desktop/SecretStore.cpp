#include "SecretStore.h"

#include "glibObjects.h"
#include "text.h"

#include <functional>

#include <libsecret/secret.h>

namespace {

void askKeyring(const SecretStore::Item &item, const std::stop_token &stop,
    const std::function<void(GHashTable *, GCancellable *, GError **)> &call)
{
    QByteArray service = item.service.toUtf8();
    QByteArray account = item.account.toUtf8();
    const std::unique_ptr<GHashTable, decltype(&g_hash_table_unref)> attributes(
        g_hash_table_new(g_str_hash, g_str_equal), g_hash_table_unref);
    g_hash_table_insert(attributes.get(), const_cast<char *>("service"), service.data());
    g_hash_table_insert(attributes.get(), const_cast<char *>("account"), account.data());

    const ObjectPtr<GCancellable> cancellable(g_cancellable_new());
    const std::stop_callback cancel(stop, [&] { g_cancellable_cancel(cancellable.get()); });
    GError *error = nullptr;
    call(attributes.get(), cancellable.get(), &error);
    if (error)
        g_prefix_error(&error, "%s ", qUtf8Printable(text("The desktop's keyring can't be used.")));
    throwIfSet(error);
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
    QByteArray secret;
    askKeyring(item, stop, [&](GHashTable *attributes, GCancellable *cancellable, GError **error) {
        char *found = secret_password_lookupv_sync(keyringSchema(), attributes, cancellable, error);
        secret = found;
        const bool seemsMissing = !found && !*error;
        secret_password_free(found);
        if (!seemsMissing)
            return;
        // So does an item that the user wouldn't unlock.
        GList *locked =
            secret_password_searchv_sync(keyringSchema(), attributes, SECRET_SEARCH_NONE, cancellable, error);
        if (locked)
            setStayedLocked(error);
        g_list_free_full(locked, g_object_unref);
    });
    return secret;
}

void SecretStore::store(const Item &item, const QByteArray &secret, const std::stop_token &stop)
{
    // Removing passes over locked items without a word. Looking one up unlocks it.
    if (secret.isEmpty())
        lookUp(item, stop);
    askKeyring(item, stop, [&](GHashTable *attributes, GCancellable *cancellable, GError **error) {
        if (secret.isEmpty()) {
            secret_password_clearv_sync(keyringSchema(), attributes, cancellable, error);
            return;
        }
        const bool isStored = secret_password_storev_sync(keyringSchema(), attributes,
            SECRET_COLLECTION_DEFAULT, qUtf8Printable(item.service), secret.constData(), cancellable, error);
        if (!isStored && !*error)
            setStayedLocked(error);
    });
}
