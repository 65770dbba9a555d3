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
