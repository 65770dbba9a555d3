#pragma once

#include <QWidget>

class EmptyView;
class IVImageCollectionController;
class IVObjectsController;

// The selected images of a list, large. A click on one of several makes it the one that commands mean.
class SelectedImagesView : public QWidget {
    Q_OBJECT
public:
    explicit SelectedImagesView(IVObjectsController &images);

    // The owner says when, since images are loaded for it.
    void showSelectedImages();
    void clear();
    IVImageCollectionController &imagePane() const { return *m_imagePane; }

private:
    void updateNotice();

    IVObjectsController &m_images;
    IVImageCollectionController *const m_imagePane;
    EmptyView *const m_emptyView;
};
