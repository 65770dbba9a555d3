#include "labelMenu.h"

#include "KXColorMenuView.h"
#include "imageEdits.h"

#include <QMenu>

void addLabelMenu(QMenu &menu, const std::function<ImageList()> &images)
{
    KXColorMenuView *labels = KXColorMenuView::addTo(menu);
    labels->setShowsKeys(true);
    QObject::connect(&menu, &QMenu::aboutToShow, labels, [=] {
        const ImageList labelled = images();
        labels->setEnabled(areOnDisk(labelled));
        labels->setColorTags(imageEdits::commonLabels(labelled));
    });
    QObject::connect(labels, &KXColorMenuView::chosen, labels,
        [=](int label, auto operation) { imageEdits::changeFinderLabel(images(), label, operation); });
}
