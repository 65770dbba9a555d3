#pragma once

#include "KXWindow.h"

class KXPreferencePane;
class QActionGroup;
class QToolBar;
class QToolButton;

// The preferences: a toolbar with one button a page, and below it the page chosen.
class KXPreferenceWindowController : public KXWindow {
    Q_OBJECT

public:
    explicit KXPreferenceWindowController(QWidget *parent = nullptr);

    // The window owns the pane. A pane without a help anchor shows no help button.
    void addPreferencePane(KXPreferencePane *pane, const QString &title, const QString &iconName,
        const QString &helpAnchor = {});
    void setVisible(bool isVisible) override;

Q_SIGNALS:
    void helpWanted(const QString &anchor);

private:
    void resizeEvent(QResizeEvent *event) override;
    void select(KXPreferencePane *pane, const QString &title, const QString &helpAnchor);

    QToolBar *m_toolbar;
    QActionGroup *m_choices;
    QWidget *m_page;
    QToolButton *m_help;
    KXPreferencePane *m_current = nullptr;
    QString m_helpAnchor;
};
