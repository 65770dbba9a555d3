#pragma once

#include "IVImage.h"

#include <set>

#include <QDialog>

class BatchRenameWindowController;
class QComboBox;
class QLabel;
class QPushButton;
class SaveOptionsView;

// Asks how and where copies of images are to be saved, and leaves that to a task.
class BatchExportWindowController : public QDialog {
    Q_OBJECT
public:
    BatchExportWindowController(ImageList images, QWidget *window);

    void accept() override; // stays open where there is no such folder

private:
    void arrange();
    void restoreCurrentState();
    void saveCurrentState() const;
    void editPresetName();
    void browseDestinationFolder();
    std::filesystem::path destination() const;
    void tellDestination();
    bool prepare(const std::filesystem::path &folder);
    void startExport(const std::filesystem::path &folder);

    const ImageList m_images;
    const std::filesystem::path m_ownFolder; // where copies go unless the user chooses
    std::set<std::filesystem::path> m_foldersOfOriginals;
    QStringList m_recentFolders; // the last one first
    BatchRenameWindowController *const m_nameController;
    QComboBox *const m_folder;
    QLabel *const m_example;
    SaveOptionsView *const m_options;
    QLabel *const m_summary;
    QPushButton *m_export = nullptr;
};
