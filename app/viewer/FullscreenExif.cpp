#include "FullscreenExif.h"

#include "CanvasLoader.h"
#include "IVMetadataSidebarViewController.h"
#include "IVObjectsController.h"
#include "ImageViewCanvas.h"

#include <algorithm>

#include <QVBoxLayout>

FullscreenExif::FullscreenExif(ImageViewCanvas &canvas, const CanvasLoader &loader, QWidget *window)
    : FullscreenAccessoryController(Qt::RightEdge, window)
    , m_loader(loader)
    , m_metadata(new IVMetadataSidebarViewController("fullscreenViewer"))
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 6, 0, 6); // the round corners
    column->addWidget(m_metadata);
    connect(&canvas, &ImageViewCanvas::imageDisplayed, this, &FullscreenExif::showImage);
    connect(&loader, &CanvasLoader::imageWanted, this, &FullscreenExif::showImage);
}

QSize FullscreenExif::sizeIn(QSize window) const
{
    return {300, std::max(window.height() - 300, window.height() / 2)};
}

void FullscreenExif::showEvent(QShowEvent *)
{
    showImage();
}

void FullscreenExif::showImage()
{
    if (const auto image = m_loader.imageFor(*this); image && !isHidden())
        m_metadata->selectionDidChange({image}, image, m_loader.list()->isSelectionChosen());
}
