#pragma once

#include <functional>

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
    // For a question about what goes on meanwhile: the information of the moment. When there is none any
    // more, the question has lost its reason, and closes by itself.
    std::function<QString()> news = {};
};
struct AlertAnswer {
    int button; // -1 when the question has closed by itself
    bool isChecked;
};
AlertAnswer runAlert(QWidget *parent, Alert alert);
