#pragma once

#include "DrawnTiles.h"
#include "ServerTiles.h"
#include "atlasTiles.h"

#include <memory>

// All that lies below the pins, as the settings want it: a server's tiles where the user has agreed to that,
// and the atlas wherever those are missing.
class MapGround : public QObject {
    Q_OBJECT
public:
    MapGround();

    static bool isSatelliteChosen();

    // Also asks for what is missing.
    void paint(QPainter &painter, const MapRegion &region, bool isDark);
    QString credits() const; // of what was painted
    // The server that has more to show at this zoom, while the user has not said whether it may be asked.
    QString serverToAskAbout(int zoom) const;
    const Atlas *atlas() const { return m_atlas.get(); } // none until a moment after the first painting

Q_SIGNALS:
    void changed();
    void atlasRead();

private:
    void readAtlas();
    void useAtlas(MapStyle style, double scale);
    void useServer(const QString &address);
    void want(const MapRegion &region, bool showsNames);

    std::shared_ptr<const Atlas> m_atlas;
    bool m_isAtlasWanted = false;
    MapStyle m_style = MapStyle::Light;
    double m_scale = 0;
    std::unique_ptr<DrawnTiles> m_ground;
    std::unique_ptr<DrawnTiles> m_names;
    std::unique_ptr<ServerTiles> m_server;
    RAOperationQueue m_reader{1};
};
