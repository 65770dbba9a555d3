#include "FullscreenThumbnails.h"

#include "CanvasLoader.h"
#include "IconThumbnailView.h"

#include <QVBoxLayout>

FullscreenThumbnails::FullscreenThumbnails(
    const QList<QWidget *> &bars, const CanvasLoader &loader, QWidget *window)
    : FullscreenAccessoryController(Qt::TopEdge, window)
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    for (QWidget *bar : bars)
        column->addWidget(bar);

    // The loader follows the selection of its list.
    auto *strip = new IconThumbnailView(IconLayout::HorizontalStrip);
    strip->makeDark();
    strip->setAllowsMultipleSelection(false);
    strip->setFixedHeight(150);
    strip->setFocusPolicy(Qt::NoFocus);
    strip->viewport()->setAcceptDrops(false);
    strip->viewport()->setContextMenuPolicy(Qt::PreventContextMenu);
    column->addWidget(strip);
    const auto follow = [strip, &loader] {
        strip->setObjectsController(loader.list());
        strip->scrollSelectedImagesToVisible();
    };
    connect(&loader, &CanvasLoader::listChanged, strip, follow);
    resize(sizeIn(window->size()));
    show(); // the strip needs its size to scroll
    follow();
}
