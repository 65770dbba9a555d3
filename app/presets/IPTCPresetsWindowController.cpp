#include "IPTCPresetsWindowController.h"

#include "IPTCPresetsViewController.h"
#include "text.h"

IPTCPresetsWindowController::IPTCPresetsWindowController(QWidget *parent)
    : PresetsWindowController(text("Metadata Presets"), new IPCTPresetsController,
        new IPTCPresetsViewController(IPTCPresetsViewController::AllFields), parent)
{
    resize(680, 520);
}
