#include "Printing.h"

#include "IVPrintAccessoryViewController.h"
#include "KXFileOperation.h"
#include "PrintTask.h"
#include "freeNames.h"
#include "systemFolder.h"

#include <QDir>
#include <QFileInfo>
#include <QLineEdit>
#include <QPrintDialog>
#include <QPrinter>

namespace {

// For printing to a file. Under Wayland, Qt proposes a folder. What was printed before isn't in the way.
void proposeFile(const QPrintDialog &dialog, const QString &pictureName)
{
    auto *field = dialog.findChild<QLineEdit *>("filename");
    if (!field)
        return;
    const QDir documents(systemFolder(QStandardPaths::DocumentsLocation));
    const QDir folder = documents.exists() ? documents : QDir::home();
    const QString file = folder.filePath(QFileInfo(pictureName).completeBaseName() + ".pdf");
    const auto free = checkForAvailablePath(QFile::encodeName(file).toStdString());
    field->setText(free.empty() ? file : QFile::decodeName(free.c_str()));
}

} // namespace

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

void Printing::print(ImageList images, QWidget *window, int frame)
{
    const PrintView job{takeJob(images), m_layout, frame};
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
    printer->setCreator("Vosk");
    return printer;
}

void Printing::askForPrinter(
    const PrintView &job, const std::shared_ptr<QPrinter> &printer, const ImageList &rest, QWidget *window)
{
    const QString name = job.images.first()->name();
    printer->setDocName(name);
    auto *dialog = new QPrintDialog(printer.get(), window);
    proposeFile(*dialog, name);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    // Counting a document's pages would wait for its disk.
    constexpr int mostPages = 9999;
    dialog->setMinMax(1, job.isDocument() ? mostPages : job.layout.numberOfPages(int(job.images.size())));
    // The connection keeps the printer alive for the dialog.
    QObject::connect(dialog, &QDialog::accepted, dialog, [=, this] {
        m_paper = printer->pageLayout();
        m_printerName = printer->printerName();
        KXFileOperation::sharedFileOperation().addFileOperation(std::make_shared<PrintTask>(job, printer));
        print(rest, window, job.frame);
    });
    dialog->open();
}
