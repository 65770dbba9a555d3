#pragma once

#include <QMainWindow>
#include <QPointer>

#include "CommandTarget.h"

// A window of the program: it takes commands, and the keys of all commands work in it.
class KXWindowController : public QMainWindow, public CommandTarget {
    Q_OBJECT

public:
    explicit KXWindowController(QWidget *parent = nullptr);
    ~KXWindowController() override;

    // Who gets the keys when the widget that had them is hidden, disabled, folded away or deleted. Without a
    // home it is the next one of the window, whatever that makes of them.
    // Escape in another control gives them there as well.
    void setHome(QWidget *home) { m_home = home; }

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    bool focusNextPrevChild(bool isNext) override;
    void keyPressEvent(QKeyEvent *event) override;
    // False while the widget that has the keys is there to take them.
    bool bringKeysHome();

private:
    void findPointer();

    QPointer<QWidget> m_home;
};
