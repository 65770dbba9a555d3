#pragma once

class ActionRouter;

// Gives the program's commands their titles and keys, and every window the same menu bar.
void makeMainMenu(ActionRouter &actions);
