#pragma once

#include "FilenamePresetsController.h"
#include "IVImage.h"
#include "NamePattern.h"

#include <QDialog>

class NamingOptions;
class QComboBox;
class QLabel;
class QPushButton;

// Composes new names from a preset and its options, with the first one as an example. It renames nothing
// itself, so an export asks it too.
class BatchRenameWindowController : public QDialog {
    Q_OBJECT
public:
    // The Rename command: a field for the name of one image, this window for several.
    static void rename(const ImageList &images, QWidget *window);

    BatchRenameWindowController(
        std::shared_ptr<IVImage> sample, const QString &confirmation, QWidget *window);

    QVariantMap currentState() const;
    // But for a custom name that was meant for the pictures of another folder.
    void setCurrentState(QVariantMap state);
    NamePattern pattern() const;

    void setFileExtension(const QString &extension); // of the example, in place of the sample's
    QString exampleStringValue() const;

Q_SIGNALS:
    void changed(); // the state or the example

private:
    void showEvent(QShowEvent *event) override;
    QVariant folderOfSample() const;
    void fillPresetsPopup(const QString &chosen);
    void selectFilenamePreset(int index);
    void readDateOfSample();
    void updateExample();

    const std::shared_ptr<IVImage> m_sample;
    QDateTime m_date; // of the sample; none until it is read
    QString m_extension;
    FilenamePresetsController m_presets;
    QVariantMap m_preset;

    QComboBox *const m_presetsMenu;
    NamingOptions *m_options = nullptr;
    QLabel *const m_example;
    QPushButton *m_confirm = nullptr;
};
