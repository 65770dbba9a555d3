#pragma once

#include <filesystem>

#include <QFileDialog>

// Asks for one file or folder. The desktop's own panels take only one of the two kinds.
class OpenPanel : public QFileDialog {
public:
    OpenPanel(QWidget *window, const std::filesystem::path &folder);

    std::filesystem::path chosen() const;

private:
    void accept() override;
};
