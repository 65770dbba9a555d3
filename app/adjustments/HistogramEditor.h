#pragma once

#include "IVHistogramLayer.h"
#include "IVImageStandardFilters.h"

#include <QWidget>

// What the editors of levels and curves share: the histogram of one channel behind their handles.
class HistogramEditor : public QWidget {
    Q_OBJECT

public:
    void setHistogram(const IVHistogramData &data);
    void setChannel(IVImageStandardFilters::Channel channel);
    void setCurrentColor(const QColor &color); // under the picker; invalid for none

    // The plot, in points.
    QRect areaRect() const;

Q_SIGNALS:
    void valueChanged(); // by the user

protected:
    // Points. The margins above and below the plot have room for handles.
    HistogramEditor(int areaHeight, int margin);

    IVImageStandardFilters::Channel channel() const;
    virtual void paintHandles(QPainter &painter) const = 0;

private:
    void paintEvent(QPaintEvent *event) override;

    const int m_margin;
    IVHistogramLayer m_histogram;
};
