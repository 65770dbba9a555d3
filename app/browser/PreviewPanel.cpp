#include "PreviewPanel.h"

#include "IVObjectsController.h"
#include "SelectedImagesView.h"
#include "text.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QVBoxLayout>

namespace {

constexpr double share = 0.75; // of the browser's size

} // namespace

PreviewPanel::PreviewPanel(IVObjectsController &images, QWidget *browser)
    : QWidget(browser, Qt::Tool | Qt::WindowDoesNotAcceptFocus)
    , m_images(images)
    , m_view(new SelectedImagesView(images))
{
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_ShowWithoutActivating);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(m_view);
    resize(browser->size() * share);
    move(browser->geometry().center() - rect().center());
    showSelectedImages();
}

void PreviewPanel::showSelectedImages()
{
    const auto image = m_images.selectedImage();
    setWindowTitle(image ? image->name() : text("Preview"));
    m_view->showSelectedImages();
}

// Some desktops give it the keys all the same.
void PreviewPanel::keyPressEvent(QKeyEvent *event)
{
    if (QWidget *focus = parentWidget()->focusWidget())
        QCoreApplication::sendEvent(focus, event);
}
