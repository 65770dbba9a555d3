#include "PreviewPanel.h"

#include "EmptyView.h"
#include "FontsAndColorsPrefs.h"
#include "IVImageCollectionController.h"
#include "IVObjectsController.h"
#include "text.h"

#include <QCoreApplication>
#include <QGridLayout>
#include <QKeyEvent>

namespace {

constexpr double share = 0.75; // of the browser's size

QColor textColor()
{
    return FontsAndColorsPrefs::sharedPrefs().previewBgColor().lightness() > 140 ? Qt::black : Qt::white;
}

} // namespace

PreviewPanel::PreviewPanel(IVObjectsController &images, QWidget *browser)
    : QWidget(browser, Qt::Tool | Qt::WindowDoesNotAcceptFocus)
    , m_images(images)
    , m_imagePane(new IVImageCollectionController)
    , m_emptyView(new EmptyView(textColor))
{
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_ShowWithoutActivating);
    auto *layers = new QGridLayout(this);
    layers->setContentsMargins({});
    layers->addWidget(m_imagePane, 0, 0);
    layers->addWidget(m_emptyView, 0, 0);
    resize(browser->size() * share);
    move(browser->geometry().center() - rect().center());
    connect(m_imagePane, &IVImageCollectionController::didSelectImage, this,
        [&images](const std::shared_ptr<IVImage> &image) { images.selectImages({image}, false); });
    showSelectedImages();
}

void PreviewPanel::showSelectedImages()
{
    const auto image = m_images.selectedImage();
    setWindowTitle(image ? image->name() : text("Quick Look"));
    m_emptyView->setNotice(
        image ? EmptyView::Notice() : EmptyView::Notice{"folder_pictures", text("No images selected")});
    m_imagePane->setImages(m_images.selectedImagesInDisplayOrder());
    m_imagePane->selectImage(image);
}

// Some desktops give it the keys all the same.
void PreviewPanel::keyPressEvent(QKeyEvent *event)
{
    if (QWidget *focus = parentWidget()->focusWidget())
        QCoreApplication::sendEvent(focus, event);
}
