#pragma once

#include <optional>

#include <QUrl>

// The feed is RSS with an item for each release. Namespaces don't count:
//
//     <item><version>1.2</version><channel>beta</channel><link>https://…</link></item>
//
// "shortVersionString" goes before "version", and both may be attributes of an "enclosure".
namespace updateFeed {

struct Release {
    QString version;
    QUrl page; // empty unless it is HTTPS
};

// The newest release above the running version. Throws std::runtime_error when the bytes are no feed.
std::optional<Release> newerRelease(const QByteArray &feed, const QString &running, bool wantsPrereleases);

} // namespace updateFeed
