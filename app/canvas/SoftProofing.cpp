#include "SoftProofing.h"

#include "text.h"

#include <utility>

SoftProofing &SoftProofing::shared()
{
    static SoftProofing proofing;
    return proofing;
}

void SoftProofing::setProofingProfile(IVColorSpace::Pointer profile)
{
    m_profile = std::move(profile);
    setOnscreenProofingEnabled(true);
}

void SoftProofing::setOnscreenProofingEnabled(bool enabled)
{
    m_isEnabled = enabled && m_profile;
    Q_EMIT changed();
}

QString SoftProofing::title(const QString &plain) const
{
    return m_isEnabled ? plain + " (" + text("Soft Proof with %1", {m_profile->description()}) + ')' : plain;
}
