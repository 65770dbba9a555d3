#pragma once

#include <QWidget>

#include "KXFinderLabel.h"

class QMenu;

// A row of colours to label pictures with. It shows which ones they have, and whether a click adds the colour
// under the pointer or takes it away.
class KXColorMenuView : public QWidget {
    Q_OBJECT

public:
    explicit KXColorMenuView(QWidget *parent = nullptr);

    // Names the keys as well, which label the selected pictures.
    void setShowsKeys(bool shows) { m_showsKeys = shows; }

    // Puts a row into a menu, which closes after a choice.
    static KXColorMenuView *addTo(QMenu &menu);

    // The digits "0" to "7" stand for the colours in the order of the row. Other keys mean no label.
    static int colorLabelFromKey(QChar key);
    static QChar keyFromColorLabel(int label);

    void setColorTags(const QList<KXColorTag> &tags);

    QSize sizeHint() const override;

Q_SIGNALS:
    void chosen(int label, KXFinderLabel::Operation operation);

private:
    void paintEvent(QPaintEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;

    QRectF swatch(int place) const;
    int labelUnder(const QPointF &point) const;
    void setPointed(int label);
    QString pointedName() const;

    QList<KXColorTag> m_tags;
    bool m_showsKeys = false;
    int m_pointed = -1; // the label under the pointer, if any
};
