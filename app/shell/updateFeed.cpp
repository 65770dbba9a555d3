#include "updateFeed.h"

#include "text.h"

#include <stdexcept>

#include <QCollator>
#include <QHash>
#include <QVersionNumber>
#include <QXmlStreamReader>

namespace {

using FeedItem = QHash<QString, QString>;

FeedItem readFeedItem(QXmlStreamReader &xml)
{
    FeedItem item;
    while (xml.readNextStartElement()) {
        const QString name = xml.name().toString();
        if (name == "enclosure") {
            for (const QXmlStreamAttribute &attribute : xml.attributes())
                item.insert(attribute.name().toString(), attribute.value().toString());
        }
        item.insert(name, xml.readElementText(QXmlStreamReader::SkipChildElements).trimmed());
    }
    return item;
}

// "1.2b9" comes before "1.2b10", and both before "1.2".
bool isOlderVersion(const QString &a, const QString &b)
{
    qsizetype endOfA = 0;
    qsizetype endOfB = 0;
    const QVersionNumber first = QVersionNumber::fromString(a, &endOfA).normalized();
    const QVersionNumber second = QVersionNumber::fromString(b, &endOfB).normalized();
    if (first != second)
        return first < second;
    if (endOfA == a.size() || endOfB == b.size())
        return endOfA < a.size();
    QCollator order{QLocale(QLocale::English)};
    order.setNumericMode(true);
    return order.compare(a.mid(endOfA), b.mid(endOfB)) < 0;
}

} // namespace

std::optional<updateFeed::Release> updateFeed::newerRelease(
    const QByteArray &feed, const QString &running, bool wantsPrereleases)
{
    QXmlStreamReader xml(feed);
    const bool isFeed = xml.readNextStartElement() && xml.name() == u"rss";
    std::optional<Release> newest;
    while (isFeed && !xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement || xml.name() != u"item")
            continue;
        const FeedItem item = readFeedItem(xml);
        const QString version = item.value("shortVersionString", item.value("version"));
        const QString channel = item.value("channel");
        const bool isOffered = channel.isEmpty() || (wantsPrereleases && channel == "beta");
        if (isOffered && isOlderVersion(newest ? newest->version : running, version)) {
            const QUrl page(item.value("link", item.value("releaseNotesLink")));
            newest = {version, page.scheme() == "https" ? page : QUrl()};
        }
    }
    if (!isFeed || xml.hasError())
        throw std::runtime_error(text("The server's answer is no list of versions.").toStdString());
    return newest;
}
