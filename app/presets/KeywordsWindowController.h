#pragma once

#include "PresetsWindowController.h"

// Edits the sets of keywords that the keyword menus offer.
class KeywordsWindowController : public PresetsWindowController {
    Q_OBJECT

public:
    explicit KeywordsWindowController(QWidget *parent = nullptr);
};
