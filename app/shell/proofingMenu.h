#pragma once

class CommandTarget;
class QMenu;

// "onscreenProofing" switches it on and off.
void addProofingCommand(CommandTarget &target);
// A submenu of the profiles that are installed when it opens.
void addProofingMenu(QMenu &menu);
