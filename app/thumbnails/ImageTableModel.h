#pragma once

#include "CellTexts.h"

#include <functional>

#include <QAbstractTableModel>
#include <QPointer>

class IVObjectsController;

// The images of a list as rows, with all columns that there are. What stands in files is empty until a worker
// has read it.
class ImageTableModel : public QAbstractTableModel {
    Q_OBJECT
public:
    explicit ImageTableModel(QObject *parent);

    // Also when its images have changed. Fields and gestures stay with the rows of their images.
    void setObjectsController(IVObjectsController *controller);
    void setVisibleImages(const ImageList &images) { m_texts.setWanted(images); }
    void forgetTexts(); // they are written otherwise now
    void updateImage(const std::shared_ptr<IVImage> &image);
    std::shared_ptr<IVImage> imageAt(int row) const;

    // From the view that shows the model.
    std::function<QIcon(const std::shared_ptr<IVImage> &)> pictureOf;
    std::function<void(const std::shared_ptr<IVImage> &, const QString &name)> rename;

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    QVariant data(const QModelIndex &index, int role) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role) override;

private:
    QPointer<IVObjectsController> m_controller;
    ImageList m_images; // the rows, until the views are told of others
    CellTexts m_texts;
};
