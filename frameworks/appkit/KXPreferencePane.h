#pragma once

#include <QWidget>

// One page of the preferences.
class KXPreferencePane : public QWidget {
    Q_OBJECT

public:
    using QWidget::QWidget;

protected:
    // The page has come into view: time to read the settings.
    virtual void prefViewAttached() { }
    // The page is gone, with its window or for another one: time to keep what was typed.
    virtual void didClose() { }

private:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

    bool m_isAttached = false;
};
