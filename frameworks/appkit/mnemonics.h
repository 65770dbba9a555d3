#pragma once

class QDialogButtonBox;
class QMenu;

// Gives each entry a letter of its own to be chosen by, as far as the letters go round: its first, else that
// of a later word, else any. Those that have one keep it. For menus whose titles change, at each opening.
void assignMnemonics(QMenu &menu);

// The same for a dialog's buttons, and the check box of an alert, beside the letters that other things in it
// have.
void assignMnemonics(QDialogButtonBox &buttons);
