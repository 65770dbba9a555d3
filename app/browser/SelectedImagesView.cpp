#include "SelectedImagesView.h"

#include "EmptyView.h"
#include "FontsAndColorsPrefs.h"
#include "IVImageCollectionController.h"
#include "IVObjectsController.h"
#include "text.h"

#include <QGridLayout>

namespace {

QColor textColor()
{
    return FontsAndColorsPrefs::sharedPrefs().previewBgColor().lightness() > 140 ? Qt::darkGray : Qt::gray;
}

} // namespace

SelectedImagesView::SelectedImagesView(IVObjectsController &images)
    : m_images(images)
    , m_imagePane(new IVImageCollectionController)
    , m_emptyView(new EmptyView(textColor))
{
    auto *layers = new QGridLayout(this);
    layers->setContentsMargins({});
    layers->addWidget(m_imagePane, 0, 0);
    layers->addWidget(m_emptyView, 0, 0);
    connect(m_imagePane, &IVImageCollectionController::didSelectImage, this,
        [&images](const std::shared_ptr<IVImage> &image) { images.selectImages({image}, false); });
    connect(&images, &IVObjectsController::imagesChanged, this, &SelectedImagesView::updateNotice);
}

void SelectedImagesView::showSelectedImages()
{
    m_imagePane->setImages(m_images.selectedImagesInDisplayOrder());
    m_imagePane->selectImage(m_images.selectedImage());
    updateNotice();
}

void SelectedImagesView::clear()
{
    m_imagePane->setImages({});
}

// Where there is nothing to select, the thumbnails say why.
void SelectedImagesView::updateNotice()
{
    if (m_imagePane->selectedImage() || m_images.numberOfVisibleImages() == 0)
        m_emptyView->setNotice({});
    else
        m_emptyView->setNotice({"folder_pictures", text("No image selected")});
}
