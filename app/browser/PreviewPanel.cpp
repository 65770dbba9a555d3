#include "PreviewPanel.h"

#include "IVImageCollectionController.h"

#include <QVBoxLayout>

namespace {

constexpr double share = 0.75; // of the browser's size

} // namespace

PreviewPanel::PreviewPanel(IVObjectsController &images, QWidget *browser)
    : QWidget(browser, Qt::Tool | Qt::WindowDoesNotAcceptFocus)
    , m_images(images)
    , m_imagePane(new IVImageCollectionController)
{
    setAttribute(Qt::WA_DeleteOnClose);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(m_imagePane);
    resize(browser->size() * share);
    move(browser->geometry().center() - rect().center());
    connect(&images, &IVObjectsController::selectionDidChange, this, &PreviewPanel::showSelectedImage);
    showSelectedImage();
}

void PreviewPanel::showSelectedImage()
{
    const auto image = m_images.selectedImage();
    setWindowTitle(image ? image->name() : QString());
    m_imagePane->setImages(image ? ImageList{image} : ImageList());
}
