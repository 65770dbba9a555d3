#pragma once

#include <QComboBox>

#include "IPTCPresetsViewController.h"

// Chooses a metadata preset for images about to be saved or changed, and lets the user adjust its values.
class IPTCSavePresetsViewController : public QWidget {
    Q_OBJECT

public:
    IPTCSavePresetsViewController();

    // The name of the preset, and the mode.
    QVariantMap currentState() const;
    void setCurrentState(const QVariantMap &state);

    // The chosen values, by the keys of IVMakeIPTCTag().
    QVariantMap properties() const { return m_values->values(); }
    // Whether they replace what an image has, or add to it.
    bool isReplacing() const { return m_mode->currentIndex() == 0; }

Q_SIGNALS:
    void changed(); // the values

private:
    void fillMenu();
    void choose();
    void choosePreset(const QString &name);

    QComboBox *m_presets;
    QComboBox *m_mode;
    IPTCPresetsViewController *m_values;
    QString m_chosen; // empty for none
};
