#pragma once

#include <QStringList>

class QWidget;

// Tells the user something and waits for the answer: the number of the button. The first button is the
// default, Escape stands for the last.
int alert(QWidget *parent, const QString &message, const QString &information = {}, QStringList buttons = {});
