#pragma once

#include <map>

#include "KXWindow.h"

class KXPreferenceIconView;
class KXPreferencePane;
class QActionGroup;
class QComboBox;
class QToolBar;
class QToolButton;

// The preferences: one page at a time, and above it the means to choose another.
class KXPreferenceWindowController : public KXWindow {
    Q_OBJECT

public:
    enum Layout {
        Single, // the page added last, and no choice
        PopUp,
        TopBar, // rows of icons
        IconGrid, // icons by category in place of a page; the toolbar has Show All, Previous and Next
        Toolbar // one button a page
    };

    explicit KXPreferenceWindowController(Layout kind = Toolbar, QWidget *parent = nullptr);

    // The window owns the pane. A pane without a help anchor shows no help button.
    void addPreferencePane(KXPreferencePane *pane, const QString &title, const QString &iconName,
        const QString &helpAnchor = {}, const QString &category = {});
    void setVisible(bool isVisible) override;

Q_SIGNALS:
    void helpWanted(const QString &anchor);

private:
    void resizeEvent(QResizeEvent *event) override;
    void setUpIconGrid();
    void offer(QAction *choice, const QString &category);
    void addButton(QAction *choice);
    void addEntry(QAction *choice);
    KXPreferenceIconView *iconsOf(const QString &category);
    void addPageKeys();
    void showNeighbour(int step);
    void makeRoomForAllPages();
    void select(QWidget *page, const QString &title, const QString &helpAnchor);

    const Layout m_layout;
    QToolBar *m_toolbar;
    QActionGroup *m_choices;
    QWidget *m_page;
    QToolButton *m_help;
    QComboBox *m_popUp = nullptr;
    QWidget *m_grid = nullptr;
    std::map<QString, KXPreferenceIconView *> m_icons; // by category
    QWidget *m_current = nullptr;
    QString m_helpAnchor;
};
