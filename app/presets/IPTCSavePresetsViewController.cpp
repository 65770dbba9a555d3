#include "IPTCSavePresetsViewController.h"

#include <QVBoxLayout>

#include "IPTCPresetsWindowController.h"
#include "text.h"

namespace {

// Beside the values that each preset's item has.
const QString editPresets = "edit";

} // namespace

IPTCSavePresetsViewController::IPTCSavePresetsViewController()
    : m_presets(new QComboBox)
    , m_mode(new QComboBox)
    , m_values(new IPTCPresetsViewController(IPTCPresetsViewController::SuppliedFields))
{
    m_mode->addItems({text("Replace Values"), text("Add to Values")});
    m_presets->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon); // names may be long
    fillMenu();
    connect(m_presets, &QComboBox::activated, this, &IPTCSavePresetsViewController::choose);

    auto *row = new QHBoxLayout;
    row->addWidget(m_presets, 1);
    row->addWidget(m_mode);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addLayout(row);
    column->addWidget(m_values, 1);
}

void IPTCSavePresetsViewController::fillMenu()
{
    m_presets->clear();
    m_presets->addItem(text("None"), QVariantMap());
    m_presets->insertSeparator(m_presets->count());
    const IPCTPresetsController presets;
    for (const QVariantMap &preset : presets.presets())
        m_presets->addItem(presets.nameOf(preset), preset.value(presets.valuesKey()).toMap());
    m_presets->insertSeparator(m_presets->count());
    m_presets->addItem(text("Edit presets..."), editPresets);
}

void IPTCSavePresetsViewController::choose()
{
    const QVariant chosen = m_presets->currentData();
    if (chosen != editPresets) {
        m_values->setValues(chosen);
        return;
    }
    IPTCPresetsWindowController(window()).runModal();
    fillMenu();
}
