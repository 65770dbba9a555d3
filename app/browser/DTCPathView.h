#pragma once

#include <filesystem>

#include <QLineEdit>

// A field for the path of a folder. It completes names while the user types.
class DTCPathView : public QLineEdit {
    Q_OBJECT
public:
    using QLineEdit::QLineEdit;

    std::filesystem::path path() const; // "~" stands for the home folder

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void complete();
};
