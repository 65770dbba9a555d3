#pragma once

#include <QWidget>

class IVObjectsController;
class SelectedImagesView;

// A quick look at the selected images, over their browser, which keeps the keys.
class PreviewPanel : public QWidget {
    Q_OBJECT
public:
    PreviewPanel(IVObjectsController &images, QWidget *browser);

    void showSelectedImages();

private:
    void keyPressEvent(QKeyEvent *event) override;

    IVObjectsController &m_images;
    SelectedImagesView *const m_view;
};
