#pragma once

class QFileDialog;

// For dialogs that Qt draws.

// A panel for folders chooses but one.
void letChooseSeveral(QFileDialog &dialog);
// The names get what the places and the other columns leave.
void fitFileColumns(QFileDialog &dialog);
// Qt greys the button for names that it didn't expect. Whoever overrides accept() knows better.
void keepButtonEnabled(QFileDialog &dialog);
