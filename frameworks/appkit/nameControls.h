#pragma once

class QString;
class QWidget;

// Calls what takes the keyboard in a row by the label before it, for screen readers. Whatever has a name or a
// text of its own keeps it.
void nameControls(QWidget &row, const QString &label);
