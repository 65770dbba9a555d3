#include "PDFPicture.h"

#include "ImagePixels.h"
#include "RecyclerManager.h"
#include "fileContents.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include <QPainter>

namespace {

// A page may claim any size.
constexpr double largestArea = 64e6;

QSize limited(QSize size)
{
    const double area = double(size.width()) * size.height();
    const double scale = std::min(1.0, std::sqrt(largestArea / std::max(area, 1.0)));
    return {std::max(1, int(size.width() * scale)), std::max(1, int(size.height() * scale))};
}

} // namespace

// One page at one size. Whoever asks for its pixels first draws it.
class PDFPicture::Page : public PixelSource {
public:
    Page(std::shared_ptr<const PDFPicture> document, int page, QSize size)
        : m_document(std::move(document))
        , m_page(page)
        , m_size(size)
    {
    }

    int page() const { return m_page; }

    QSize size() const override { return m_size; }
    const IVColorSpace &colorSpace() const override { return *IVColorSpace::sRGB(); }
    bool hasAlpha() const override { return false; }
    bool hasBytes() const override { return true; }
    void copyPixels(float *pixels, const QRect &rect, size_t rowBytes) const override
    {
        drawn().copyPixels(pixels, rect, rowBytes);
    }
    void copyPixels(uint8_t *pixels, const QRect &rect, size_t rowBytes) const override
    {
        drawn().copyPixels(pixels, rect, rowBytes);
    }

private:
    const ImagePixels &drawn() const
    {
        std::call_once(m_once, [this] {
            QImage paper(m_size, QImage::Format_RGB32);
            paper.fill(Qt::white);
            QPainter(&paper).drawImage(0, 0, m_document->m_document.render(m_page, m_size));
            m_pixels.emplace(paper);
        });
        return *m_pixels;
    }

    const std::shared_ptr<const PDFPicture> m_document;
    const int m_page;
    const QSize m_size;
    mutable std::once_flag m_once;
    mutable std::optional<ImagePixels> m_pixels;
};

std::shared_ptr<PDFPicture> PDFPicture::open(const std::filesystem::path &path)
{
    auto document = RecyclerManager::make<PDFPicture>(path);
    return document->numberOfFrames() > 0 ? document : nullptr;
}

PDFPicture::PDFPicture(const std::filesystem::path &path)
{
    // Qt can't open names that are not UTF-8.
    FileDescriptor file = openRegularFile(path);
    if (!file.isOpen() || !m_file.open(file.release(), QIODevice::ReadOnly, QFile::AutoCloseHandle))
        return;
    m_document.load(&m_file);
    for (int page = 0; page < m_document.pageCount(); ++page)
        m_pageSizes.push_back(m_document.pagePointSize(page).toSize());
    // From now on any thread may draw it, and free it.
    m_document.moveToThread(nullptr);
    m_file.moveToThread(nullptr);
}

QSize PDFPicture::frameSize(int frame) const
{
    return frame >= 0 && frame < numberOfFrames() ? m_pageSizes[size_t(frame)] : QSize();
}

std::shared_ptr<const PixelSource> PDFPicture::pixels(int frame, QSize wanted) const
{
    if (frame < 0 || frame >= numberOfFrames())
        return nullptr;
    const QSize size = limited(wanted);
    std::lock_guard lock(m_mutex);
    std::shared_ptr<Page> page = m_lastPage.lock();
    if (!page || page->page() != frame || page->size() != size) {
        page = std::make_shared<Page>(
            std::static_pointer_cast<const PDFPicture>(shared_from_this()), frame, size);
        m_lastPage = page;
    }
    return page;
}
