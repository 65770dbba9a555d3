#pragma once

#include "FilenamePresetsController.h"
#include "PresetsWindowController.h"

class NamePatternField;
class NamingOptions;
class QFormLayout;
class QLabel;

// Edits a preset that names files or folders, with an example of what it makes.
class FilenamePresetsViewController : public PresetsDetailView {
    Q_OBJECT

public:
    enum Names { OfFiles, OfFolders };

    explicit FilenamePresetsViewController(Names names);

    void setValues(const QVariant &values) override;

private:
    void addPalettes(QFormLayout *form);
    void set(const QString &key, const QVariant &value);
    void showExample();

    const Names m_names;
    QVariantMap m_values;
    NamePatternField *m_pattern;
    NamingOptions *m_options = nullptr;
    QLabel *m_example;
};
