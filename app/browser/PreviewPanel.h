#pragma once

#include <QWidget>

class EmptyView;
class IVImageCollectionController;
class IVObjectsController;

// A quick look at the selected images, over their browser, which keeps the keys.
class PreviewPanel : public QWidget {
    Q_OBJECT
public:
    PreviewPanel(IVObjectsController &images, QWidget *browser);

    void showSelectedImages();

private:
    void keyPressEvent(QKeyEvent *event) override;

    IVObjectsController &m_images;
    IVImageCollectionController *const m_imagePane;
    EmptyView *const m_emptyView;
};
