#pragma once

#include "RenameScannerHandler.h"

#include <QStringList>
#include <QVariantMap>

// Names the files of one job, or their folders, one after the other.
class NamePattern {
public:
    // From the values of a preset. What it prints of the present is this moment.
    explicit NamePattern(const QVariantMap &values);

    bool needsDate() const; // of the image
    bool usesCustomName() const;
    bool lacksCustomName() const; // it uses one, and there is none
    // Counts on, so it is asked once for each file. The name has no extension, and may be empty.
    QString next(const std::filesystem::path &file, const QDateTime &date);

private:
    bool prints(const RenameScannerHandler &values) const;

    QString m_format;
    QStringList m_trimmedWords;
    RenameScannerHandler m_handler;
};
