#pragma once

#include <QWidget>

// A plain strip or panel of a window, with a thin line where it meets the next one.
class KXView : public QWidget {
    Q_OBJECT

public:
    explicit KXView(Qt::Edges lines = {}, QWidget *parent = nullptr);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    Qt::Edges m_lines;
};
