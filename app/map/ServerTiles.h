#pragma once

#include "RAOperationQueue.h"
#include "TileLayer.h"

#include <filesystem>

#include <QDeadlineTimer>
#include <QHash>
#include <QNetworkAccessManager>
#include <QSet>

// The tiles of a server, kept on the disk. Whoever makes one has the user's consent.
class ServerTiles : public TileLayer {
    Q_OBJECT
public:
    // The address has "{z}", "{x}" and "{y}" in it.
    explicit ServerTiles(const QString &address);
    ~ServerTiles() override;

    // Who would be asked, with the port if there is one. Empty for an address that is of no use.
    static QString serverOf(const QString &address);

    const QString &address() const { return m_address; }
    QString credit() const;
    int levelsAbove(int zoom) const; // where the server's deepest tiles lie, if a map shows more than those
    void setWanted(const QList<MapTile> &tiles) override;

private:
    std::filesystem::path fileOf(MapTile tile) const;
    void lookOnDisk(MapTile tile);
    void fetchNext();
    void fetch(MapTile tile);
    void received(MapTile tile, const QByteArray &bytes);

    const QString m_address;
    const std::filesystem::path m_folder;
    QList<MapTile> m_wanted;
    QSet<MapTile> m_inWork; // at the disk, at the server, or between them
    QSet<MapTile> m_toFetch; // of these
    QHash<MapTile, QDeadlineTimer> m_failed; // until they may be tried again
    int m_requests = 0;
    qint64 m_bytesUntilPruning = 0;
    QNetworkAccessManager m_network;
    RAOperationQueue m_disk{1};
    RAOperationQueue m_pruner{1};
};
