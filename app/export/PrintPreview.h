#pragma once

#include "DiskQueues.h"
#include "PrintView.h"

#include <map>

#include <QImage>
#include <QWidget>

// One page as it will be printed. A worker draws it from small copies of its pictures.
class PrintPreview : public QWidget {
public:
    ~PrintPreview() override;

    void setPage(PrintView view, const QPageLayout &paper, int page);
    QSize sizeHint() const override { return {440, 440}; }

private:
    void paintEvent(QPaintEvent *event) override;

    using Pictures = std::map<const IVImage *, std::shared_ptr<const Picture>>;

    QSizeF m_paperSize;
    QImage m_page; // none while it is drawn
    std::stop_source m_stop;
    const std::shared_ptr<Pictures> m_pictures = std::make_shared<Pictures>(); // the worker's
    DiskQueues m_queue;
};
