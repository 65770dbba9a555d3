#pragma once

#include <QLabel>
#include <QPainter>

// Shortens its text where there is no room for it, and has one line for all of it.
class ElidedLabel : public QLabel {
public:
    explicit ElidedLabel(Qt::TextElideMode mode)
        : m_mode(mode)
    {
        setMinimumWidth(1);
    }

private:
    void paintEvent(QPaintEvent *) override
    {
        const QString shown = fontMetrics().elidedText(text().replace('\n', " – "), m_mode, width());
        QPainter(this).drawText(rect(), Qt::AlignVCenter, shown);
    }

    const Qt::TextElideMode m_mode;
};
