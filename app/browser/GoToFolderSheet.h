#pragma once

#include "IVDirectory.h"

#include <QDialog>

class DTCPathView;

// Asks for the path of a folder. It starts with what was typed last time, else with the folder that is shown.
class GoToFolderSheet : public QDialog {
    Q_OBJECT
public:
    GoToFolderSheet(const std::filesystem::path &shownFolder, QWidget *browser);

Q_SIGNALS:
    // The folder at the path, or the nearest one above it.
    void chosen(const std::shared_ptr<IVDirectory> &directory);

private:
    void accept() override;

    DTCPathView *const m_pathView;
};
