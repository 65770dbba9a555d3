#pragma once

#include <QLineEdit>

// A field for a file's name. Whoever comes to it finds the name selected without its extension, so that
// typing keeps the extension.
class ExifNameTextField : public QLineEdit {
    Q_OBJECT

public:
    ExifNameTextField();

    void selectName();

private:
    void focusInEvent(QFocusEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

    bool m_isEnteredByClick = false;
};
