#pragma once

#include "IVObjectsController.h"

#include <QWidget>

class IVImageCollectionController;

// A quick look at the selected image, over its browser, which keeps the keys.
class PreviewPanel : public QWidget {
    Q_OBJECT
public:
    PreviewPanel(IVObjectsController &images, QWidget *browser);

private:
    void showSelectedImage();

    IVObjectsController &m_images;
    IVImageCollectionController *const m_imagePane;
};
