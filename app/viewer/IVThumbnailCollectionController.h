#pragma once

#include <map>
#include <stop_token>

#include <QAbstractScrollArea>
#include <QCache>
#include <QImage>
#include <QPointer>

class IVImageDrawable;

// The frames of a picture, or the pages of a document, in a column; a click shows one. Only those in sight
// are drawn, by workers.
class IVThumbnailCollectionController : public QAbstractScrollArea {
    Q_OBJECT
public:
    explicit IVThumbnailCollectionController(int side); // of a thumbnail, in points
    ~IVThumbnailCollectionController() override;

    void setDrawable(IVImageDrawable *drawable); // that of the canvas, or none
    QRect rowRect(int frame) const; // points of the viewport

private:
    struct Thumbnail {
        QImage image;
        int look;
    };

    void followDrawable();
    void lookChanged();
    void updateRange();
    void draw(int frame);
    void cancelOutside(int first, int last);
    void paintRow(QPainter &painter, int frame) const;
    int rowHeight() const;

    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;

    const int m_side;
    QPointer<IVImageDrawable> m_drawable;
    int m_count = 0;
    int m_selected = -1;
    int m_look = 0; // counts the changes; an older thumbnail stands in until the new one is drawn
    QCache<int, Thumbnail> m_thumbnails{200};
    std::map<int, std::stop_source> m_drawing;
};
