#pragma once

#include "BatchProcessor.h"
#include "FilenamePresetsController.h"

#include <QComboBox>

// Chooses one of a list of presets or none, and offers to edit them.
class PresetPopUp : public QComboBox {
    Q_OBJECT
public:
    PresetPopUp(std::unique_ptr<PresetsController> presets, std::function<void()> editPresets);

    QString selectedName() const { return m_selected; } // empty for none
    void selectByName(const QString &name);
    std::optional<NamePattern> pattern() const;

Q_SIGNALS:
    void chosen();

private:
    void choose(int index);

    const std::unique_ptr<PresetsController> m_presets;
    const std::function<void()> m_editPresets;
    QString m_selected;
};

// The inspector's tab that says how imported files and their subfolders are named.
class IVImportSidebarViewController : public QWidget {
public:
    explicit IVImportSidebarViewController(QWidget *parent);

    PresetPopUp &renamePresets() const { return *m_renamePresets; }
    PresetPopUp &folderPresets() const { return *m_folderPresets; }

private:
    PresetPopUp *const m_renamePresets;
    PresetPopUp *const m_folderPresets;
};
