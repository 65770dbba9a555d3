#pragma once

#include "IVImage.h"
#include "PrintLayout.h"

#include <functional>

class QPainter;

// Draws the pages of one job, on paper or in its preview: pictures with their edits, or the pages of one
// document. For workers.
struct PrintView {
    using Loader = std::function<std::shared_ptr<const Picture>(IVImage &)>; // none when that fails

    ImageList images;
    PrintLayout layout = {};

    // A document is printed alone, each of its pages on a sheet.
    bool isDocument() const { return images.front()->kind() == IVImage::Kind::PDF; }
    int numberOfPages(const Loader &load) const;
    // The area counts in the painter's pixels, and no picture is drawn finer than those. Answers the images
    // whose cells stay empty.
    ImageList drawPage(QPainter &painter, int page, const QRectF &area, const Loader &load,
        const std::stop_token &stop) const;
};
