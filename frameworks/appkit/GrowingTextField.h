#pragma once

#include <QTextEdit>

// A field for text of several lines that looks like those for one, and grows where they would scroll.
class GrowingTextField : public QTextEdit {
    Q_OBJECT

protected:
    explicit GrowingTextField(QWidget *parent);

    bool event(QEvent *event) override;
    void insertFromMimeData(const QMimeData *source) override;
};
