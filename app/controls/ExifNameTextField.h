#pragma once

#include <QLineEdit>

// A field for a file's name. It selects the name without its extension, so that typing keeps the extension.
class ExifNameTextField : public QLineEdit {
    Q_OBJECT

public:
    using QLineEdit::QLineEdit;

    void selectName();

private:
    void focusInEvent(QFocusEvent *event) override;
};
