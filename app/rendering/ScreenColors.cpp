#include "ScreenColors.h"

#include <utility>

ScreenColors &ScreenColors::shared()
{
    static ScreenColors colors;
    return colors;
}

void ScreenColors::setProfile(const QByteArray &profile)
{
    // Most pictures are drawn without a change where theirs is the very same space.
    const IVColorSpace::Pointer &usual = IVColorSpace::sRGB();
    IVColorSpace::Pointer space = profile.isEmpty() ? usual : IVColorSpace::profileWithData(profile);
    if (!space || !space->isRGB() || *space == *usual)
        space = usual;
    if (*std::exchange(m_space, space) != *space)
        Q_EMIT changed();
}
