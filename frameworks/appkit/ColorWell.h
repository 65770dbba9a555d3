#pragma once

#include <QAbstractButton>

// A button that shows a colour. Its owner answers clicked() with choose(), or not.
class ColorWell : public QAbstractButton {
    Q_OBJECT

public:
    explicit ColorWell(QWidget *parent = nullptr);

    QColor color() const { return m_color; }
    void setColor(const QColor &color);

    QSize sizeHint() const override { return {44, 22}; }

    // Opens a panel. What is chosen there counts at once; cancelling brings the old choice back.
    void choose();

Q_SIGNALS:
    void colorChosen(const QColor &color);

private:
    void paintEvent(QPaintEvent *event) override;

    QColor m_color;
};
