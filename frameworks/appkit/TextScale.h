#pragma once

#include <QObject>

// What the desktop enlarges texts by, where the program has to do it. Fonts made of the application's have
// it.
class TextScale : public QObject {
    Q_OBJECT

public:
    static TextScale &shared();

    double operator()() const { return m_scale; }
    // All windows follow, and their widgets with a font of their own as well.
    void set(double scale);

Q_SIGNALS:
    void changed();

private:
    double m_scale = 1;
};
