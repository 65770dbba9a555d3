#pragma once

#include "SaveSettings.h"

#include <QTabWidget>
#include <QVariantMap>

class IPTCSavePresetsViewController;
class IVSLSizeControl;
class SaverPages;

// Size, format and metadata preset, for Save As and for exports.
class SaveOptionsView : public QTabWidget {
public:
    SaveOptionsView(); // for any pictures, which are to fit within a box
    SaveOptionsView(QSize picture, bool isTransparent);

    SaverPages &formats() const { return *m_formats; }
    QString extension() const; // of the chosen format, without a dot
    SaveSettings settings() const;
    // All that the user has chosen, for the next window.
    QVariantMap currentState() const;
    void setCurrentState(const QVariantMap &state);

    QSize sizeHint() const override;

private:
    SaveOptionsView(IVSLSizeControl *size, bool isTransparent);

    IVSLSizeControl *const m_size;
    SaverPages *const m_formats;
    IPTCSavePresetsViewController *const m_presets;
};
