#pragma once

#include <vector>

#include <QSplitter>

// A pane of a split view. Thicknesses are points along the split, 0 where any will do.
struct IVSplitViewItem {
    QString identifier;
    QWidget *view = nullptr;
    int minimum = 0;
    int maximum = 0;
    int preferred = 0; // at first, and in place of a kept one that is more than the maximum
    bool hasTexts = false; // which the preferred thickness is for, so that it grows with them
    int useful = 0; // where it would have less beside all others, it stays away until there is room again
    // The main pane takes what the others leave when the window changes its size. It never collapses.
    bool isMain = false;
};

// Panes side by side or one above the other, whose sizes are kept under a name.
class IVSplitView : public QSplitter {
    Q_OBJECT

public:
    explicit IVSplitView(Qt::Orientation orientation = Qt::Horizontal, QWidget *parent = nullptr);

    void addItem(const IVSplitViewItem &item);
    // Nothing for an unknown identifier.
    QWidget *view(const QString &identifier) const;

    // For a pane or anything in it.
    bool isCollapsed(const QWidget *widget) const;
    void setCollapsed(const QString &identifier, bool isCollapsed);
    // The room that a pane wants, with its divider. A collapsed one wants none.
    // Known before anything is laid out.
    int thickness(const QString &identifier) const;

    // The panes take the sizes kept under the name, and from now on are kept there. An empty name keeps
    // nothing. False when nothing was kept yet. Call it when all panes are there.
    bool setAutosaveName(const QString &name);

    // Without the panes that stay away in a narrow window.
    QSize minimumSizeHint() const override;

Q_SIGNALS:
    void collapsedChanged(const QString &identifier, bool isCollapsed);

private:
    struct Pane {
        int thickness() const; // while it is open

        IVSplitViewItem item;
        int chosen = 0; // by the user, or 0
        bool isCollapsed = false;
        bool isAway = false; // collapsed for lack of room alone
    };

    void resizeEvent(QResizeEvent *event) override;
    bool hasRoom() const;
    void makeRoom();
    void leaveRoomTo(const Pane &opened);
    void setAway(Pane &pane, bool isAway);
    void setLimits(const IVSplitViewItem &item);
    void readSizes();
    void applySizes();
    void save();
    bool restore();
    void setState(Pane &pane, bool isCollapsed);
    void tell(const Pane &pane);

    std::vector<Pane> m_panes;
    QString m_autosaveName;
};
