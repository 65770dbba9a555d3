#pragma once

#include <filesystem>
#include <vector>

#include <QElapsedTimer>
#include <QPersistentModelIndex>
#include <QPoint>
#include <QTimer>

class QDropEvent;
class QTreeView;
class SidebarModel;

// Takes what is dragged onto a sidebar: files and folders into a folder, and rows among those of
// whatever takes them, such as the places.
class SidebarDrops : public QObject {
    Q_OBJECT
public:
    SidebarDrops(QTreeView &view, SidebarModel &model);

    // Where a drop would go now: onto a row, or to a line between rows, across the viewport.
    QModelIndex markedRow() const;
    QRect markedLine() const;

private:
    struct Target {
        QPersistentModelIndex row = {};
        int place = -1; // the position among the rows below that one; -1 for their end
        Qt::DropAction action = Qt::IgnoreAction;
    };

    bool eventFilter(QObject *watched, QEvent *event) override;
    void enter(QDropEvent &event);
    void move(QDropEvent &event);
    void drop(QDropEvent &event);
    void leave();
    void scroll();

    Target targetOf(const QDropEvent &event) const;
    Target rowsTargetAt(const QPoint &point) const;
    Qt::DropAction actionFor(const QDropEvent &event, const std::filesystem::path &folder) const;

    QTreeView &m_view;
    SidebarModel &m_model;
    std::vector<std::filesystem::path> m_files;
    bool m_areRows = false; // of a sidebar
    bool m_areSources = false; // rows that are not on a disk
    Target m_target;
    QPoint m_pointer;
    QElapsedTimer m_sinceEntry;
    QTimer m_opening; // of the folder that the pointer rests on
    QTimer m_scrolling;
};
