#pragma once

#include <QStringList>

class IVImage;

// What the tool tip of a thumbnail says below the name, as one text: date, size and exposure. Reads the file.
QStringList imageDetails(const IVImage &image);
