#include "alert.h"

#include <QLabel>
#include <QMessageBox>
#include <QPushButton>

#include "text.h"

int alert(QWidget *parent, const QString &message, const QString &information, QStringList buttons)
{
    if (buttons.isEmpty())
        buttons.append(text("Ok"));
    QMessageBox box(QMessageBox::Warning, {}, message, QMessageBox::NoButton, parent);
    box.setInformativeText(information);
    // Names of files are no markup.
    for (QLabel *label : box.findChildren<QLabel *>())
        label->setTextFormat(Qt::PlainText);

    QList<QAbstractButton *> choices;
    for (const QString &title : buttons)
        choices.append(
            box.addButton(title, choices.isEmpty() ? QMessageBox::AcceptRole : QMessageBox::RejectRole));
    box.setDefaultButton(static_cast<QPushButton *>(choices.first()));
    box.setEscapeButton(choices.last());
    box.exec();
    return int(choices.indexOf(box.clickedButton()));
}
