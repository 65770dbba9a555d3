#pragma once

#include "IVImage.h"

#include <QDialog>

class BatchRenameWindowController;
class QComboBox;
class QLabel;
class SaveOptionsView;

// Asks how and where copies of images are to be saved, and leaves that to a task.
class BatchExportWindowController : public QDialog {
    Q_OBJECT
public:
    BatchExportWindowController(ImageList images, QWidget *window);

    void accept() override; // stays open where the folder is none

private:
    void arrange();
    void restoreCurrentState();
    void saveCurrentState() const;
    void editPresetName();
    void browseDestinationFolder();
    std::filesystem::path destination() const;
    bool prepare(const std::filesystem::path &folder);
    void startExport(const std::filesystem::path &folder);

    const ImageList m_images;
    QStringList m_recentFolders; // the last one first
    BatchRenameWindowController *const m_nameController;
    QComboBox *const m_folder;
    QLabel *const m_example;
    SaveOptionsView *const m_options;
};
