#pragma once

#include <QWidget>

// A row of swatches, one for each family of colours, of which one is selected.
class IVSelectiveColor : public QWidget {
    Q_OBJECT

public:
    IVSelectiveColor();

    int selectedButton() const { return m_selectedButton; }
    // Counted round: the one before the first is the last.
    QColor colorFor(int index) const;
    QRect frameOfButtonAtIndex(int index) const;

Q_SIGNALS:
    void didSelectColor();

private:
    void select(int index);
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

    int m_selectedButton = 0;
};
