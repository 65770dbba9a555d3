#pragma once

#include "IVColorSpace.h"

#include <QObject>

// Whether all canvases imitate the colours of a device, and of which. It lasts until the program ends.
class SoftProofing : public QObject {
    Q_OBJECT
public:
    static SoftProofing &shared();

    const IVColorSpace::Pointer &proofingProfile() const { return m_profile; }
    void setProofingProfile(IVColorSpace::Pointer profile); // and switches proofing on
    bool isOnscreenProofingEnabled() const { return m_isEnabled; }
    void setOnscreenProofingEnabled(bool enabled); // not without a profile

    IVColorSpace::Pointer device() const { return m_isEnabled ? m_profile : nullptr; }
    // A window's title, which tells when its colours are not the picture's.
    QString title(const QString &plain) const;

Q_SIGNALS:
    void changed();

private:
    IVColorSpace::Pointer m_profile;
    bool m_isEnabled = false;
};
