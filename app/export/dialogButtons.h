#pragma once

#include <QDialog>
#include <QDialogButtonBox>
#include <QPushButton>

// Cancel, and a button of this title that accepts the dialog.
inline QDialogButtonBox *dialogButtons(QDialog *dialog, const QString &confirmation)
{
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    buttons->button(QDialogButtonBox::Ok)->setText(confirmation);
    QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    return buttons;
}

// Over its window, which has the keys again when it closes.
inline void openOnce(QDialog *dialog)
{
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    // After a last question, two windows close at once, and some desktops then activate none.
    if (QWidget *window = dialog->parentWidget())
        QObject::connect(dialog, &QObject::destroyed, window, &QWidget::activateWindow, Qt::QueuedConnection);
    dialog->open();
}
