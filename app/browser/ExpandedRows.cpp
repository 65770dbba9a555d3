/*
 * Saves the expanded rows of a tree view as strings in the preferences and expands them again once
 * the model has them. The constructor reads the strings into m_nodesToExpand and matches them
 * against the rows already there; rowsInserted brings in later ones. Expanding a row can insert
 * more rows, which are searched in turn, so the tree opens level by level. m_isQuiet keeps such
 * expansions from being saved.
 */
#include "ExpandedRows.h"

#include "BrowserPrefs.h"
#include "SidebarModel.h"

#include <map>

#include <QScopedValueRollback>
#include <QTreeView>

namespace {

QString pathOf(const SidebarModel &model, const QModelIndex &row)
{
    return QString::fromStdString(model.directory(row)->path());
}

// From the heading down to the row.
QModelIndexList family(const QModelIndex &row)
{
    QModelIndexList rows;
    for (QModelIndex above = row; above.isValid(); above = above.parent())
        rows.prepend(above);
    return rows;
}

// "N:path" for a heading, "N,M:path" for a row right below it and "N,M,:path" for all others. N counts the
// headings from 0, M the rows below one from 1.
QString identifierOf(const SidebarModel &model, const QModelIndex &row)
{
    const QModelIndexList rows = family(row);
    QStringList numbers{QString::number(rows[0].row())};
    if (rows.size() > 1)
        numbers.append(QString::number(rows[1].row() + 1));
    // The empty part leaves a trailing comma: the third row below heading 0 is "0,3:path", and a
    // row at whatever depth under that one "0,3,:path".
    if (rows.size() > 2)
        numbers.append(QString());
    return numbers.join(',') + ':' + pathOf(model, row);
}

} // namespace

ExpandedRows::ExpandedRows(QTreeView &view, SidebarModel &model)
    : QObject(&view)
    , m_view(view)
    , m_model(model)
{
    readIdentifiers();
    connect(&model, &QAbstractItemModel::rowsInserted, this, &ExpandedRows::findRowsToExpand);
    connect(&view, &QTreeView::expanded, this, &ExpandedRows::record);
    connect(&view, &QTreeView::collapsed, this, &ExpandedRows::record);
    for (int row = 0; row < model.rowCount(); ++row) {
        const QModelIndex heading = model.index(row, 0);
        if (m_nodesToExpand.erase(nodeOf(heading)))
            expandQuietly(heading);
        // Rows that the expansion has just inserted may come by a second time here, which does no
        // harm: a match is erased when it is first found.
        findRowsToExpand(heading, 0, model.rowCount(heading) - 1);
    }
}

// The numbers only tell which rows belong together: rows may stand elsewhere by now.
void ExpandedRows::readIdentifiers()
{
    std::map<QString, QString> paths;
    for (const QString &identifier : BrowserPrefs::sharedPrefs().expandedNodeIdentifiers()) {
        const auto colon = identifier.indexOf(':');
        const QStringList numbers = identifier.left(colon).split(',');
        Node node;
        // This needs parents listed before their children, as addIdentifiers writes them. After
        // "0:/a" and "0,3:/a/b", the identifier "0,3,:/a/b/c/d" gives the node {/a, /a/b,
        // /a/b/c/d}.
        if (numbers.size() > 1)
            node.append(paths[numbers[0]]);
        if (numbers.size() > 2)
            node.append(paths[numbers[0] + ',' + numbers[1]]);
        node.append(identifier.mid(colon + 1));
        paths[identifier.left(colon)] = node.last();
        m_nodesToExpand.insert(node);
    }
}

ExpandedRows::Node ExpandedRows::nodeOf(const QModelIndex &row) const
{
    QModelIndexList rows = family(row);
    // Rows a, b, c, d, e shrink to a, b, e, since an identifier leads to no more than these three
    // paths.
    if (rows.size() > 3)
        rows = {rows[0], rows[1], row};
    Node node;
    for (const QModelIndex &part : rows)
        node.append(pathOf(m_model, part));
    return node;
}

// They open afterwards, since that makes the model insert more rows.
void ExpandedRows::findRowsToExpand(const QModelIndex &parent, int first, int last)
{
    if (m_nodesToExpand.empty())
        return;
    // Two paths at most, so that adding a row's own gives the same as nodeOf for that row. An
    // invalid parent adds none, which fits a heading.
    const Node above = nodeOf(parent).mid(0, 2);
    for (int number = first; number <= last; ++number) {
        const QModelIndex row = m_model.index(number, 0, parent);
        // The persistent index still points to the row if others are inserted above it in the
        // meantime.
        if (m_nodesToExpand.erase(above + Node{pathOf(m_model, row)}))
            onMainThread(this, [this, row = QPersistentModelIndex(row)] { expandQuietly(row); });
    }
}

// A view that is out of sight would not ask for the rows below.
void ExpandedRows::expandQuietly(const QModelIndex &row)
{
    // Expanding emits a signal that calls record, which returns at once while this is set.
    const QScopedValueRollback quiet(m_isQuiet, true);
    if (m_model.canFetchMore(row))
        m_model.fetchMore(row);
    m_view.expand(row);
}

void ExpandedRows::reveal(const QModelIndex &row)
{
    QModelIndexList closed = family(row.parent());
    closed.removeIf([this](const QModelIndex &above) { return m_view.isExpanded(above); });
    for (const QModelIndex &above : closed)
        expandQuietly(above);
    // One save for all rows opened above, as each of them was expanded quietly.
    if (!closed.isEmpty() && !m_isRestoring)
        record();
}

void ExpandedRows::record()
{
    if (m_isQuiet)
        return;
    endRestoring();
    QStringList identifiers;
    addIdentifiers(identifiers, {});
    BrowserPrefs::sharedPrefs().expandedNodeIdentifiers.set(identifiers);
}

void ExpandedRows::addIdentifiers(QStringList &identifiers, const QModelIndex &parent) const
{
    for (int number = 0; number < m_model.rowCount(parent); ++number) {
        const QModelIndex row = m_model.index(number, 0, parent);
        // Rows left open below a closed one are not kept.
        if (!m_view.isExpanded(row))
            continue;
        identifiers.append(identifierOf(m_model, row));
        addIdentifiers(identifiers, row);
    }
}
