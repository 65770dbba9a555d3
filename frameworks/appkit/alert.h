#pragma once

#include <QStringList>

class QWidget;

// Tells the user something and waits for the answer: the number of the button. The first button is the
// default, Escape stands for the last.
int alert(QWidget *parent, const QString &message, const QString &information = {}, QStringList buttons = {});

// The same with all that an alert can have.
struct Alert {
    QString message;
    QString information = {};
    QString list = {}; // of any length: it scrolls, and can be copied
    QStringList buttons = {};
    int escapeButton = -1; // the last one
    QString checkBox = {}; // none without a title
    QString icon = "warning";
};
struct AlertAnswer {
    int button;
    bool isChecked;
};
AlertAnswer runAlert(QWidget *parent, Alert alert);
