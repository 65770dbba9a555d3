#pragma once

#include "Picture.h"

#include <filesystem>
#include <mutex>
#include <vector>

#include <QFile>
#include <QPdfDocument>

// The pages of a PDF document. An image pixel is a point; pages are drawn at the size asked for.
class PDFPicture : public Picture {
public:
    // None for a document that can't be read, or not without a password.
    static std::shared_ptr<PDFPicture> open(const std::filesystem::path &path);
    explicit PDFPicture(const std::filesystem::path &path);

    int numberOfFrames() const override { return int(m_pageSizes.size()); }
    QSize frameSize(int frame) const override;
    int frameOrientation(int) const override { return 1; }
    bool isComplete() const override { return true; }
    std::shared_ptr<const PixelSource> pixels(int frame, QSize wanted) const override;
    double largestScale() const override { return 8; }

private:
    class Page;

    QFile m_file;
    mutable QPdfDocument m_document; // it locks itself
    std::vector<QSize> m_pageSizes; // asking the document would wait for every page that is being drawn
    mutable std::mutex m_mutex;
    mutable std::weak_ptr<Page> m_lastPage;
};
