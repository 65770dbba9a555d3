#include "PrintPreview.h"

#include "onMainThread.h"
#include "theme.h"

#include <QPainter>

namespace {

constexpr QSize previewPixels(900, 900);

} // namespace

PrintPreview::~PrintPreview()
{
    m_stop.request_stop();
    m_queue.waitUntilDone();
}

void PrintPreview::setPage(const PrintView &view, const QPageLayout &paper, int page)
{
    m_stop.request_stop();
    m_stop = {};
    m_paperSize = paper.fullRect(QPageLayout::Point).size();
    m_page = {};
    update();

    const QSize size = m_paperSize.scaled(previewPixels, Qt::KeepAspectRatio).toSize();
    const double scale = size.width() / m_paperSize.width();
    const QRectF area = QTransform::fromScale(scale, scale).mapRect(PrintLayout::printableArea(paper));
    m_queue.addOperation([=, this, stop = m_stop.get_token()](const std::stop_token &) {
        QImage drawn(size, QImage::Format_RGB32);
        drawn.fill(Qt::white);
        QPainter painter(&drawn);
        view.drawPage(
            painter, page, area, [&](IVImage &image) { return smallPicture(image, stop); }, stop);
        painter.end();
        onMainThread(this, [=, this] {
            if (!stop.stop_requested())
                m_page = drawn;
            update();
        });
    });
}

std::shared_ptr<const Picture> PrintPreview::smallPicture(IVImage &image, const std::stop_token &stop)
{
    if (const auto known = m_pictures.find(&image); known != m_pictures.end())
        return known->second;
    if (m_pictures.size() > PrintLayout::mostImagesPerPage)
        m_pictures.clear();
    const auto picture = image.load(previewPixels, stop);
    if (picture)
        m_pictures[&image] = picture;
    return picture;
}

void PrintPreview::paintEvent(QPaintEvent *)
{
    QRect paper(QPoint(), m_paperSize.scaled(size() - QSize(2, 2), Qt::KeepAspectRatio).toSize());
    paper.moveCenter(rect().center());
    QPainter painter(this);
    painter.fillRect(paper.adjusted(-1, -1, 1, 1), separatorColor(palette()));
    painter.fillRect(paper, Qt::white);
    if (!m_page.isNull()) {
        painter.drawImage(paper,
            m_page.scaled(
                paper.size() * devicePixelRatioF(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    }
}
