#pragma once

#include <QFont>

#include "Setting.h"

// A font, kept as the name of its family and its size. Sizes are stored in points of the screen, and a font
// counts 72 of its own points where the screen has 96.
class FontSetting : public QObject {
    Q_OBJECT

public:
    FontSetting(const QString &key, double size, Settings &settings);

    QFont operator()() const;
    void set(const QFont &font);

Q_SIGNALS:
    void changed();

private:
    Setting<QString> m_family;
    Setting<double> m_size;
};
