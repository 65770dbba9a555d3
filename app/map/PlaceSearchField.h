#pragma once

#include "MapGround.h"

#include <vector>

#include <QLineEdit>
#include <QStringListModel>

// Offers the towns of the atlas while the user types. Return takes the first.
class PlaceSearchField : public QLineEdit {
    Q_OBJECT
public:
    explicit PlaceSearchField(const MapGround &ground);

Q_SIGNALS:
    void found(QPointF position);

private:
    void findTowns();
    void widenOffers();
    void search();

    const MapGround &m_ground;
    std::vector<Atlas::Name> m_towns;
    QStringListModel m_titles; // of these
    bool m_waitsForAtlas = false;
};
