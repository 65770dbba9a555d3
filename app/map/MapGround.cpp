#include "MapGround.h"

#include "GeneralPrefs.h"
#include "MapsPrefs.h"
#include "onMainThread.h"

#include <algorithm>

#include <QPainter>

namespace {

constexpr int lastZoomOfEarth = 4; // beyond it the picture is a blur
constexpr int serverLevels = 4; // that a missing tile looks up
constexpr int coarseLevels = 3;

// Invalid while the user has not been asked.
QVariant consentFor(const QString &address)
{
    const QString server = ServerTiles::serverOf(address);
    return server.isEmpty() ? QVariant(false) : MapsPrefs::sharedPrefs().tileServerConsent().value(server);
}

bool isSatelliteAt(int zoom)
{
    return MapGround::isSatelliteChosen()
        && (zoom <= lastZoomOfEarth || consentFor(MapsPrefs::sharedPrefs().satelliteTiles()).toBool());
}

} // namespace

MapGround::MapGround()
{
    const GeneralPrefs &general = GeneralPrefs::sharedPrefs();
    const MapsPrefs &maps = MapsPrefs::sharedPrefs();
    for (const SettingBase *setting : std::initializer_list<const SettingBase *>{&general.mapType,
             &general.mapShowLabels, &maps.mapTiles, &maps.satelliteTiles, &maps.tileServerConsent})
        connect(setting, &SettingBase::changed, this, &MapGround::changed);
    // Also while nothing is painted, no further request follows a consent that was taken back.
    connect(&maps.tileServerConsent, &SettingBase::changed, this,
        [this] { useServer(m_server ? m_server->address() : QString()); });
}

bool MapGround::isSatelliteChosen()
{
    const int type = GeneralPrefs::sharedPrefs().mapType();
    return type == 1 || type == 3;
}

QString MapGround::serverToAskAbout(int zoom) const
{
    const MapsPrefs &prefs = MapsPrefs::sharedPrefs();
    if (isSatelliteChosen() && !consentFor(prefs.satelliteTiles()).isValid())
        return ServerTiles::serverOf(prefs.satelliteTiles());
    if (!isSatelliteAt(zoom) && !consentFor(prefs.mapTiles()).isValid())
        return ServerTiles::serverOf(prefs.mapTiles());
    return {};
}

void MapGround::paint(QPainter &painter, const MapRegion &region, bool isDark)
{
    const MapsPrefs &prefs = MapsPrefs::sharedPrefs();
    const bool isSatellite = isSatelliteAt(region.zoom);
    const bool showsEarth = isSatellite && region.zoom <= lastZoomOfEarth;
    const MapStyle style = showsEarth ? MapStyle::Satellite : isDark ? MapStyle::Dark : MapStyle::Light;
    painter.fillRect(QRect({}, region.size), MapColors::of(style).sea);
    if (!m_atlas)
        return readAtlas();

    const bool showsNames = !isSatellite || GeneralPrefs::sharedPrefs().mapShowLabels();
    useAtlas(style, painter.device()->devicePixelRatioF());
    useServer(isSatellite ? prefs.satelliteTiles() : prefs.mapTiles());
    want(region, showsNames);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    for (const MapRegion::PlacedTile &tile : region.tiles()) {
        const bool isFromServer =
            m_server && m_server->draw(painter, tile, serverLevels + m_server->levelsAbove(region.zoom));
        if (!isFromServer)
            m_ground->draw(painter, tile, 2 * coarseLevels);
        if (showsNames && (isSatellite || !isFromServer)) // streets bring their own
            m_names->draw(painter, tile, 0);
    }
    painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
}

QString MapGround::credits() const
{
    QStringList credits{"Natural Earth", "GeoNames (CC BY)"};
    if (m_style == MapStyle::Satellite)
        credits.prepend("NASA");
    if (m_server)
        credits.prepend(m_server->credit());
    return credits.join(" · ");
}

void MapGround::readAtlas()
{
    if (std::exchange(m_isAtlasWanted, true))
        return;
    m_reader.addOperation([this](const std::stop_token &) {
        onMainThread(this, [this, atlas = std::make_shared<const Atlas>()] {
            m_atlas = atlas;
            Q_EMIT atlasRead();
            Q_EMIT changed();
        });
    });
}

void MapGround::useAtlas(MapStyle style, double scale)
{
    if (style == m_style && scale == m_scale)
        return;
    m_style = style;
    m_scale = scale;
    const auto layer = [=, this](auto draw) {
        auto tiles = std::make_unique<DrawnTiles>(
            [=, atlas = m_atlas](MapTile tile) { return draw(*atlas, tile, style, scale); });
        connect(tiles.get(), &TileLayer::changed, this, &MapGround::changed);
        return tiles;
    };
    m_ground = layer(atlasTiles::ground);
    m_names = layer(atlasTiles::names);
}

void MapGround::useServer(const QString &address)
{
    if (!consentFor(address).toBool()) {
        m_server.reset();
    } else if (!m_server || m_server->address() != address) {
        m_server = std::make_unique<ServerTiles>(address);
        connect(m_server.get(), &TileLayer::changed, this, &MapGround::changed);
    }
}

// A few coarse tiles come first, and stand in for those that a move brings into sight.
void MapGround::want(const MapRegion &region, bool showsNames)
{
    QList<MapTile> tiles, coarse;
    for (const MapRegion::PlacedTile &placed : region.tiles()) {
        tiles.append(placed.tile);
        coarse.append(placed.tile.ancestor(std::min(coarseLevels, region.zoom)));
    }
    m_ground->setWanted(coarse + tiles);
    m_names->setWanted(showsNames ? tiles : QList<MapTile>());
    if (m_server)
        m_server->setWanted(tiles);
}
