#pragma once

#include <QIcon>
#include <QPalette>
#include <QString>

// A picture of the program's own family, drawn in the text colour of the palette that it is painted with.
// The pictures are stencils in resources/icons, on a grid of 24 with lines 2 wide that lie on whole numbers:
// so they are sharp at any whole scale.
QIcon icon(const QString &name);
// The same in a colour of its own, for stars, flags and labels.
QIcon icon(const QString &name, const QColor &color);

// While it lives, icons take the colours of this palette and not the program's. The program's style sets it
// for all controls; views that paint icons themselves on a palette of their own do the same.
class IconPalette {
public:
    explicit IconPalette(const QPalette &palette);
    ~IconPalette();
    IconPalette(const IconPalette &) = delete;
    IconPalette &operator=(const IconPalette &) = delete;

private:
    QPalette m_palette;
    const QPalette *m_outer;
};
