#pragma once

#include <QMainWindow>

#include "CommandTarget.h"

// A window of the program: it takes commands, and the keys of all commands work in it.
class KXWindowController : public QMainWindow, public CommandTarget {
    Q_OBJECT

public:
    explicit KXWindowController(QWidget *parent = nullptr);
};
