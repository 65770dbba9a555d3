#include "DocumentPages.h"

#include "Edits.h"
#include "PictureGeometry.h"
#include "PrintLayout.h"
#include "fileContents.h"
#include "fileError.h"
#include "openFiles.h"

#include <map>

#define POINTERHOLDER_TRANSITION 4 // the library's old pointers aren't needed
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFAcroFormDocumentHelper.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <qpdf/QPDFPageObjectHelper.hh>
#include <qpdf/QPDFWriter.hh>

namespace {

using Object = QPDFObjectHandle;

// PDF counts from the bottom up.
QTransform upsideDown(double height)
{
    return {1, 0, 0, -1, 0, height};
}

Object::Rectangle pdfRect(const QRectF &rect)
{
    return {rect.left(), rect.top(), rect.right(), rect.bottom()};
}

QRectF boxOf(Object array)
{
    const Object::Rectangle box = array.getArrayAsRectangle();
    return QRectF(QPointF(box.llx, box.lly), QPointF(box.urx, box.ury)).normalized();
}

// The part of a page that readers show.
QRectF shownBox(QPDFPageObjectHelper &page)
{
    const QRectF media = boxOf(page.getMediaBox());
    const QRectF shown = boxOf(page.getCropBox()) & media;
    if (!shown.isEmpty())
        return shown;
    return media.isEmpty() ? QRectF(QPointF(), QPageSize(QPageSize::Letter).size(QPageSize::Point)) : media;
}

// The turn that the page asks for itself.
int ownOrientation(QPDFPageObjectHelper &page)
{
    Object turn = page.getAttribute("/Rotate", false);
    constexpr int clockwise[] = {1, 6, 3, 8};
    return turn.isInteger() ? clockwise[(turn.getIntValue() / 90 % 4 + 4) % 4] : 1;
}

Object sheetWith(QPDF &sheets, QPDFPageObjectHelper page, int orientation, const QPageLayout &paper,
    DocumentPages::Reader reader)
{
    const QRectF box = shownBox(page);
    QTransform place = QTransform::fromTranslate(-box.left(), -box.top()) * upsideDown(box.height());
    QSizeF size = box.size();
    for (const int turn : {ownOrientation(page), orientation}) {
        place *= PictureGeometry::turning(size, turn);
        size = PictureGeometry{.orientation = turn}.isTransposed() ? size.transposed() : size;
    }
    const QTransform placement =
        PrintLayout{.autoOrientation = true}.placement(size, PrintLayout::printableArea(paper));
    const QRectF sheetRect = paper.fullRect(QPageLayout::Point);
    place *= placement * upsideDown(sheetRect.height());

    Object drawing = page.getFormXObjectForPage(false);
    drawing.getDict().replaceKey("/BBox", Object::newArray(pdfRect(box)));
    Object drawings = Object::newDictionary();
    drawings.replaceKey("/Page", sheets.copyForeignObject(drawing));
    Object resources = Object::newDictionary();
    resources.replaceKey("/XObject", drawings);

    const Object::Matrix matrix(place.m11(), place.m12(), place.m21(), place.m22(), place.dx(), place.dy());
    Object sheet = Object::newDictionary();
    sheet.replaceKey("/Type", Object::newName("/Page"));
    sheet.replaceKey("/MediaBox", Object::newArray(pdfRect(sheetRect)));
    sheet.replaceKey("/Resources", resources);
    sheet.replaceKey(
        "/Contents", Object::newStream(&sheets, QPDFMatrix(matrix).unparse() + " cm /Page Do\n"));
    if (placement.isRotating() && reader == DocumentPages::Reader::Screen)
        sheet.replaceKey("/Rotate", Object::newInteger(90));
    return sheets.makeIndirectObject(sheet);
}

} // namespace

DocumentPages::DocumentPages(const std::filesystem::path &document)
    : m_document(std::make_unique<QPDF>())
{
    m_document->setSuppressWarnings(true);
    const FileDescriptor file = openRegularFile(document);
    if (!file.isOpen())
        throwFileError("Can't open", document);
    m_document->processFile(pathOfOpenFile(file).c_str());
    // What was filled into forms, and notes that are meant for paper, belong to their page from now on.
    QPDFAcroFormDocumentHelper(*m_document).generateAppearancesIfNeeded();
    QPDFPageDocumentHelper(*m_document).flattenAnnotations(an_print);
}

DocumentPages::~DocumentPages() = default;

int DocumentPages::count() const
{
    return int(m_document->getAllPages().size());
}

void DocumentPages::write(const std::filesystem::path &file, const std::vector<int> &pages,
    const Edits &edits, const QPageLayout &paper, Reader reader, const Progress &progress) const
{
    QPDF sheets;
    sheets.emptyPDF();
    // Layers that are switched off stay so.
    if (Object layers = m_document->getRoot().getKey("/OCProperties"); layers.isDictionary()) {
        sheets.getRoot().replaceKey(
            "/OCProperties", sheets.copyForeignObject(m_document->makeIndirectObject(layers)));
    }
    std::map<int, Object> known;
    for (const int page : pages) {
        Object &sheet = known[page];
        if (!sheet.isInitialized()) {
            sheet = sheetWith(sheets, m_document->getAllPages().at(size_t(page)),
                edits.frame(page).orientation.value_or(1), paper, reader);
        }
        sheets.addPage(sheet, false);
    }
    QPDFWriter writer(sheets, file.c_str());
    writer.setMinimumPDFVersion(m_document->getPDFVersion());
    writer.registerProgressReporter(std::make_shared<QPDFWriter::FunctionProgressReporter>(
        [&](int percent) { progress(percent / 100.0); }));
    writer.write();
}
