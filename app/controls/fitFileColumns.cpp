#include "fitFileColumns.h"

#include <QFileDialog>
#include <QHeaderView>
#include <QSplitter>
#include <QTreeView>

void fitFileColumns(QFileDialog &dialog)
{
    dialog.findChild<QSplitter *>()->setSizes({150, 650});
    QHeaderView *columns = dialog.findChild<QTreeView *>("treeView")->header();
    columns->setStretchLastSection(false);
    columns->setSectionResizeMode(QHeaderView::ResizeToContents);
    columns->setSectionResizeMode(0, QHeaderView::Stretch);
}
