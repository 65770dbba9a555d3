#pragma once

#include <QWidget>

#include "RateViewCell.h"

// Five stars to click on or drag across.
class RateView : public QWidget {
    Q_OBJECT

public:
    explicit RateView(QWidget *parent = nullptr);

    int rating() const { return m_rating; }
    void setRating(int rating);

    QSize sizeHint() const override { return m_cell.size(); }

Q_SIGNALS:
    // The user has chosen one, maybe the same.
    void rated(int rating);

private:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

    RateViewCell m_cell{0};
    int m_rating = 0;
};
