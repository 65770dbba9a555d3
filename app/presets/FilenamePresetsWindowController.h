#pragma once

#include "PresetsWindowController.h"

class FilenamePresetsWindowController : public PresetsWindowController {
    Q_OBJECT

public:
    explicit FilenamePresetsWindowController(QWidget *parent = nullptr);
};

class FolderPresetsWindowController : public PresetsWindowController {
    Q_OBJECT

public:
    explicit FolderPresetsWindowController(QWidget *parent = nullptr);
};
