#pragma once

#include "MapRegion.h"

class QPainter;
class QPalette;

// What stands in the lower corners of a map.
void drawMapScale(QPainter &painter, const MapRegion &region, const QPalette &palette);
void drawMapCredits(
    QPainter &painter, const MapRegion &region, const QPalette &palette, const QString &credits);
