#pragma once

#include "IVImage.h"

#include <functional>

class CommandMenu;
class CommandTarget;
class QMenu;
class QWidget;
struct WebService;

using SharedImages = std::function<ImageList()>; // asked when something is done with them

QString shareCommand(const WebService &service); // "shareOnFlickr"

// "sendByEmail", and the command of each service. Their questions open over the window.
void addShareCommands(CommandTarget &target, QWidget &window, const SharedImages &images,
    const std::function<bool()> &hasImages);

// A submenu with the installed programs that take pictures, filled when it opens.
void addSendToMenu(QMenu &menu, const SharedImages &images);

// The commands and the submenu.
void fillShareMenu(CommandMenu &menu, const SharedImages &images);
