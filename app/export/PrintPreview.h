#pragma once

#include "PrintView.h"
#include "RAOperationQueue.h"

#include <map>

#include <QImage>
#include <QWidget>

// One page as it will be printed. A worker draws it from small copies of its pictures.
class PrintPreview : public QWidget {
public:
    ~PrintPreview() override;

    void setPage(const PrintView &view, const QPageLayout &paper, int page);
    QSize sizeHint() const override { return {440, 440}; }

private:
    void paintEvent(QPaintEvent *event) override;
    std::shared_ptr<const Picture> smallPicture(IVImage &image, const std::stop_token &stop);

    QSizeF m_paperSize;
    QImage m_page; // none while it is drawn
    std::stop_source m_stop;
    std::map<const IVImage *, std::shared_ptr<const Picture>> m_pictures; // the worker's
    RAOperationQueue m_queue{1};
};
