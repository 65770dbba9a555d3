#pragma once

#include <QWidget>

class KXAnchoredButtonBar;
class QPushButton;
class QScrollArea;

// A panel that scrolls up and down, above a bar of buttons that stays in place.
class KXViewContainer : public QWidget {
    Q_OBJECT

public:
    explicit KXViewContainer(QWidget *parent = nullptr);

    // As wide as the container.
    void setDocumentView(QWidget *view);
    void scrollBy(int distance); // downwards

    // The bar is there as soon as it has a button.
    QPushButton *addAnchoredButton(const QString &title);

private:
    QScrollArea *m_scrollView;
    KXAnchoredButtonBar *m_buttonBar;
};
