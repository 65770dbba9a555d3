#pragma once

#include "PresetsWindowController.h"

// Metadata for many images: a preset's values stand under the keys of IVMakeIPTCTag().
class IPCTPresetsController : public PresetsController {
public:
    IPCTPresetsController()
        : PresetsController("Metadata Presets")
    {
    }
};

class IPTCPresetsWindowController : public PresetsWindowController {
    Q_OBJECT

public:
    explicit IPTCPresetsWindowController(QWidget *parent = nullptr);
};
