#pragma once

#include <QStringList>
#include <QVariantMap>

class IVImage;

// What a service is told about a picture.
struct PictureDescription {
    QString title = {};
    QString caption = {};
    QStringList tags = {};
    QVariantMap options = {}; // by the keys of the service's options

    static PictureDescription of(const IVImage &image); // reads the file
    // With the account's options where it has none of its own. Those that the user has chosen go before both.
    PictureDescription completedBy(QVariantMap accountInfo, const QVariantMap &chosen) const;
};
