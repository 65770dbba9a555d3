#pragma once

#include <QWidget>

#include "CommandTarget.h"

class QSplitter;

// Whether a widget is there for the user: visible, and in no folded part of a split view.
bool isShown(const QWidget *widget);

// For a pane that goes out of sight in a way that Qt doesn't see, or would answer with a choice of its own.
// Who gets the keys instead is up to the window.
void takeKeysFrom(const QWidget *pane);

// A pane of a window. While it is shown it takes the commands that nobody nearer to the focus takes.
class KXViewController : public QWidget, public CommandTarget {
    Q_OBJECT

public:
    explicit KXViewController(QWidget *parent = nullptr);

    // The nearest split view around this pane, if any.
    QSplitter *enclosingSplitView() const;
};
