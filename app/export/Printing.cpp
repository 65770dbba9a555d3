#include "Printing.h"

#include "IVPrintAccessoryViewController.h"
#include "KXFileOperation.h"
#include "PrintTask.h"

#include <QPrintDialog>
#include <QPrinter>

ImageList Printing::takeJob(ImageList &images)
{
    images.removeIf([](const auto &image) { return image->kind() == IVImage::Kind::Movie; });
    const auto isDocument = [](const auto &image) { return image->kind() == IVImage::Kind::PDF; };
    if (!images.isEmpty() && isDocument(images.front()))
        return {images.takeFirst()};
    ImageList job = images;
    job.removeIf(isDocument);
    images.removeIf([&](const auto &image) { return !isDocument(image); });
    return job;
}

void Printing::print(ImageList images, QWidget *window)
{
    const PrintView job{takeJob(images), m_layout};
    if (job.images.isEmpty())
        return;
    const auto printer = makePrinter();
    if (job.isDocument())
        return askForPrinter(job, printer, images, window);

    auto *panel = new IVPrintAccessoryViewController(job, printer->pageLayout(), window);
    panel->setAttribute(Qt::WA_DeleteOnClose);
    QObject::connect(panel, &QDialog::accepted, panel, [=, this] {
        m_layout = panel->view().layout;
        printer->setPageSize(panel->paper().pageSize());
        printer->setPageOrientation(panel->paper().orientation());
        askForPrinter(panel->view(), printer, images, window);
    });
    panel->open();
}

// Each job has its own, since it prints while the next one is asked about.
std::shared_ptr<QPrinter> Printing::makePrinter() const
{
    const auto printer = std::make_shared<QPrinter>(QPrinter::HighResolution);
    if (!m_printerName.isEmpty())
        printer->setPrinterName(m_printerName);
    if (m_paper)
        printer->setPageLayout(*m_paper);
    printer->setDocName("Vosk");
    printer->setCreator("Vosk");
    return printer;
}

void Printing::askForPrinter(
    const PrintView &job, const std::shared_ptr<QPrinter> &printer, const ImageList &rest, QWidget *window)
{
    auto *dialog = new QPrintDialog(printer.get(), window);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    if (!job.isDocument())
        dialog->setMinMax(1, job.layout.numberOfPages(int(job.images.size())));
    // The connection keeps the printer alive for the dialog.
    QObject::connect(dialog, &QDialog::accepted, dialog, [=, this] {
        m_paper = printer->pageLayout();
        m_printerName = printer->printerName();
        KXFileOperation::sharedFileOperation().addFileOperation(std::make_shared<PrintTask>(job, printer));
        print(rest, window);
    });
    dialog->open();
}
