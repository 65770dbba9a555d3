#pragma once

#include "IVColorSpace.h"

#include <QObject>

// What the numbers of a pixel on the screen mean, for all that shows pictures there. Main thread only;
// workers get the space with their work.
// What is stored, counted, saved or printed never asks here.
class ScreenColors : public QObject {
    Q_OBJECT
public:
    static ScreenColors &shared();

    const IVColorSpace::Pointer &space() const { return m_space; }
    void setProfile(const QByteArray &profile); // sRGB where it is of no use

Q_SIGNALS:
    void changed();

private:
    IVColorSpace::Pointer m_space = IVColorSpace::sRGB();
};
