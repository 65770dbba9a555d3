#include "KeywordsWindowController.h"

#include "KeywordsPresetsController.h"
#include "KeywordsViewController.h"
#include "text.h"

KeywordsWindowController::KeywordsWindowController(QWidget *parent)
    : PresetsWindowController(
        text("Keyword Sets"), new KeywordsPresetsController, new KeywordsViewController, parent)
{
}
