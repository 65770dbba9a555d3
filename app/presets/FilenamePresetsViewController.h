#pragma once

#include "FilenamePresetsController.h"
#include "PresetsWindowController.h"

class NamePatternField;
class QComboBox;
class QFormLayout;
class QLabel;
class QLineEdit;
class QSpinBox;

// Edits a preset that names files or folders, with an example of what it makes.
class FilenamePresetsViewController : public PresetsDetailView {
    Q_OBJECT

public:
    enum Names { OfFiles, OfFolders };

    explicit FilenamePresetsViewController(Names names);

    void setValues(const QVariant &values) override;

private:
    void addPalettes(QFormLayout *form, Names names);
    void addOptions(QFormLayout *form);
    QComboBox *choice(const QString &key, const QStringList &titles);
    void set(const QString &key, const QVariant &value);
    void showExample();

    QVariantMap m_values;
    NamePatternField *m_pattern;
    QLineEdit *m_customName;
    QLineEdit *m_trimmedWords;
    QSpinBox *m_counterStart;
    std::vector<std::pair<QString, QComboBox *>> m_choices; // by key
    QLabel *m_example;
};
