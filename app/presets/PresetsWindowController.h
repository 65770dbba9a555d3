#pragma once

#include <QDialog>

#include "PresetsController.h"

class QListWidget;
class QListWidgetItem;

// Edits what one preset holds.
class PresetsDetailView : public QWidget {
    Q_OBJECT

public:
    using QWidget::QWidget;

    virtual void setValues(const QVariant &values) = 0;

Q_SIGNALS:
    // By the user.
    void valuesChanged(const QVariant &values);
};

// Edits a list of presets: their names at the left, and the selected one at the right. The file changes when
// the user confirms the window.
class PresetsWindowController : public QDialog {
    Q_OBJECT

public:
    // The window owns both.
    PresetsWindowController(const QString &title, PresetsController *presets, PresetsDetailView *detail,
        QWidget *parent = nullptr);

    // Returns when the window closes. The file may have changed by then. Answers which preset is to be chosen
    // now: the one that the user has just made, else the one that was chosen, under its present name.
    QString runModal(const QString &chosen = {});
    void accept() override;

private:
    QWidget *listPane();
    QWidget *buttons();

    void showPresets();
    void takePresets();
    QStringList names() const;
    QListWidgetItem *add(const QVariantMap &preset);
    void addAndName(QVariantMap preset, const QString &name);
    void addPreset();
    void duplicatePreset();
    void removePreset();
    void showSelected();
    void keepName(QListWidgetItem *item);

    void importPresets();
    void exportPresets();

    PresetsController *m_presets;
    PresetsDetailView *m_detail;
    QListWidget *m_list;
    QListWidgetItem *m_chosen = nullptr;
};
