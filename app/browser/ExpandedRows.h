#pragma once

#include <set>

#include <QModelIndex>
#include <QObject>

class QTreeView;
class SidebarModel;

// Keeps which rows of a sidebar are open, and opens those of the last time as they become known.
class ExpandedRows : public QObject {
    Q_OBJECT
public:
    ExpandedRows(QTreeView &view, SidebarModel &model);

    // From the window's start until the user does something with it.
    bool isRestoring() const { return m_isRestoring; }
    void endRestoring() { m_isRestoring = false; }

    // Opens the rows above one. While restoring, what is kept stays as it is.
    void reveal(const QModelIndex &row);

private:
    // The paths of a row's heading, of the row below that which it belongs to, and its own.
    using Node = QStringList;

    void readIdentifiers();
    Node nodeOf(const QModelIndex &row) const;
    void findRowsToExpand(const QModelIndex &parent, int first, int last);
    void expandQuietly(const QModelIndex &row);
    void record();
    void addIdentifiers(QStringList &identifiers, const QModelIndex &parent) const;

    QTreeView &m_view;
    SidebarModel &m_model;
    std::set<Node> m_nodesToExpand; // until they are known
    bool m_isRestoring = true;
    bool m_isQuiet = false;
};
