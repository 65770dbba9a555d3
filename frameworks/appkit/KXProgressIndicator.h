#pragma once

#include <QTimer>
#include <QWidget>

// A ring of fins that fade one after another while something is going on.
class KXProgressIndicator : public QWidget {
    Q_OBJECT

public:
    static constexpr int fins = 12;

    explicit KXProgressIndicator(QWidget *parent = nullptr);

    void startAnimation();
    void stopAnimation();
    bool isAnimating() const { return m_isAnimating; }

    // For views that paint one themselves. Each step turns the ring by one fin.
    static void draw(QPainter &painter, const QRectF &rect, const QColor &color, int step);

    QSize sizeHint() const override { return {32, 32}; }

private:
    void paintEvent(QPaintEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

    bool m_isAnimating = false;
    int m_step = 0;
    QTimer m_timer;
};
