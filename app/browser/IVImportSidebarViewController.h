#pragma once

#include "BatchProcessor.h"
#include "FilenamePresetsController.h"

#include <QComboBox>
#include <QLineEdit>

// Chooses one of a list of presets or none, and offers to edit them.
class PresetPopUp : public QComboBox {
    Q_OBJECT
public:
    // Takes the name of the chosen preset, and answers which one to choose now.
    using EditPresets = std::function<QString(const QString &chosen)>;

    PresetPopUp(std::unique_ptr<PresetsController> presets, EditPresets editPresets);

    QString selectedName() const { return m_selected; } // empty for none
    void selectByName(const QString &name);
    std::optional<NamePattern> pattern() const;
    // A field for below the menu. It shows while the preset uses it.
    QLineEdit &customName() const { return *m_customName; }

Q_SIGNALS:
    void chosen();

private:
    void choose(int index);
    QVariantMap values() const;

    const std::unique_ptr<PresetsController> m_presets;
    const EditPresets m_editPresets;
    QLineEdit *const m_customName;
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
