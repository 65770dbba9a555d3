#pragma once

#include "GrowingTextField.h"

// A field for a plain text, as high as the text needs. Return ends it, with Shift it starts a new line.
class ExifTextField : public GrowingTextField {
    Q_OBJECT

public:
    explicit ExifTextField(QWidget *parent = nullptr);

    void setText(const QString &text);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {60, sizeHint().height()}; }

Q_SIGNALS:
    void editingFinished();

private:
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

    void finishEditing();
};
