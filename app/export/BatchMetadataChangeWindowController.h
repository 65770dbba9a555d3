#pragma once

#include "IPTCPreset.h"
#include "IVImage.h"

#include <QDialog>

// Asks for a metadata preset and brings it into the edits of images.
class BatchMetadataChangeWindowController : public QDialog {
    Q_OBJECT
public:
    BatchMetadataChangeWindowController(const ImageList &images, QWidget *window);

    // One step of undo, as soon as a task has read what the files say. Only the preset's fields change.
    static void apply(const IPTCPreset &preset, const ImageList &images);
};
