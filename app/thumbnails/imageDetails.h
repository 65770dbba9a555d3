#pragma once

#include <QStringList>

class IVImage;
class QDateTime;

// As the user's country writes it, and with seconds: they tell the pictures of a series apart.
QString shortDateText(const QDateTime &date);

// What the tool tip of a thumbnail says below the name, as one text: date, size and exposure. Reads the file.
QStringList imageDetails(const IVImage &image);
