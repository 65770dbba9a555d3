#pragma once

#include <functional>

#include <QWidget>

// Lies over a view without images and says why there are none. The pointer reaches the view below.
class EmptyView : public QWidget {
    Q_OBJECT
public:
    struct Notice {
        QString icon = {};
        QString title = {};
        QString advice = {};
    };

    // The colour is one that can be read on the view below.
    explicit EmptyView(std::function<QColor()> color, QWidget *parent = nullptr);

    // One without a title hides the view.
    void setNotice(const Notice &notice);
    const Notice &notice() const { return m_notice; }

private:
    void paintEvent(QPaintEvent *event) override;

    const std::function<QColor()> m_color;
    Notice m_notice;
};
