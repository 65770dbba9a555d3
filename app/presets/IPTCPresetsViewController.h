#pragma once

#include <functional>

#include "IPTCFields.h"
#include "PresetsWindowController.h"

class QGridLayout;
class QScrollArea;

// Edits the values of a metadata preset, one row a field. A preset holds a field as soon as it has its key,
// also with an empty text.
class IPTCPresetsViewController : public PresetsDetailView {
    Q_OBJECT

public:
    // Either all fields, each with a check box that takes it into the preset, or only those that the preset
    // has.
    enum Rows { AllFields, SuppliedFields };

    explicit IPTCPresetsViewController(Rows rows);

    QVariantMap values() const { return m_values; }
    void setValues(const QVariant &values) override;

private:
    struct Editor {
        QWidget *widget;
        std::function<void()> store;
    };

    std::vector<IPTCField> visibleFields() const;
    // Answers what edits the value.
    QWidget *addRow(QGridLayout *grid, const IPTCField &field);
    Editor textEditor(const IPTCField &field);
    Editor dateEditor(const IPTCField &field);

    const Rows m_rows;
    QVariantMap m_values;
    QScrollArea *m_scroller;
};
