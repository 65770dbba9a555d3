// Draws the pages of PDF documents on white paper, for DocumentProcess.

#include "serveDocuments.h"

#include <stdexcept>

#include <QFile>
#include <QPainter>
#include <QPdfDocument>

using KXImageIO::PageSize;

namespace {

class PDF : public Document {
public:
    // Through its own opening, since others read at other places.
    explicit PDF(int file)
        : m_file("/proc/self/fd/" + QString::number(file))
    {
        if (m_file.open(QIODevice::ReadOnly))
            m_document.load(&m_file);
    }

    std::vector<PageSize> pages() override
    {
        std::vector<PageSize> pages;
        for (int page = 0; page < m_document.pageCount(); ++page) {
            const QSize size = m_document.pagePointSize(page).toSize();
            pages.push_back({size.width(), size.height()});
        }
        return pages;
    }

    void draw(int page, PageSize size, uint8_t *pixels) override
    {
        QImage paper(pixels, size.width, size.height, size.width * qsizetype(4), QImage::Format_RGBX8888);
        paper.fill(Qt::white);
        const QImage drawing = m_document.render(page, paper.size());
        if (drawing.isNull())
            throw std::runtime_error("The page can't be drawn");
        // For larger parts the painter would start threads, and wait for ever when there is no memory for
        // one.
        constexpr int rows = 64;
        QPainter painter(&paper);
        for (int y = 0; y < size.height; y += rows)
            painter.drawImage(0, y, drawing, 0, y, size.width, rows);
    }

private:
    QFile m_file;
    QPdfDocument m_document;
};

} // namespace

int main()
{
    const QPdfDocument first; // loads what all of them need
    serveDocuments([](int file) -> std::unique_ptr<Document> { return std::make_unique<PDF>(file); });
}
