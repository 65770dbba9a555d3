#include "BrowserOutlineView.h"

#include "BrowserPrefs.h"
#include "FontsAndColorsPrefs.h"
#include "KXImageTextFieldCell.h"
#include "theme.h"

#include <map>

#include <QKeyEvent>
#include <QScopedValueRollback>

namespace {

// Open rows are kept as "N:path" for a heading, "N,M:path" for a row right below it and "N,M,:path" for all
// others. N counts the headings from 0, M the rows below one from 1.
const QStringList firstExpandedNodes{"0:/Volumes", "1:/Places"};

QString pathOf(const SidebarModel &model, const QModelIndex &index)
{
    return QString::fromStdString(model.directory(index)->path());
}

int levelOf(QModelIndex index)
{
    int level = 0;
    while ((index = index.parent()).isValid())
        ++level;
    return level;
}

class Cell : public KXImageTextFieldCell {
public:
    using KXImageTextFieldCell::KXImageTextFieldCell;

private:
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const int height =
            std::max(16, QFontMetrics(FontsAndColorsPrefs::sharedPrefs().sidebarFont()).height());
        const bool isHeading = !index.parent().isValid();
        return {option.rect.width(), height + (isHeading ? 10 : 6)};
    }
};

} // namespace

BrowserOutlineView::BrowserOutlineView(IVDirectoryRoot &root, QWidget *parent)
    : QTreeView(parent)
    , m_model(new SidebarModel(root, this))
{
    setModel(m_model);
    setItemDelegate(new Cell(this));
    setHeaderHidden(true);
    setFrameShape(QFrame::NoFrame);
    setIndentation(14);
    setIconSize({16, 16});
    setTextElideMode(Qt::ElideMiddle);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(EditKeyPressed);
    setDragDropMode(DragDrop);
    setDefaultDropAction(Qt::MoveAction);

    colorsChanged();
    connect(&FontsAndColorsPrefs::sharedPrefs().sidebarBgColor, &SettingBase::changed, this,
        &BrowserOutlineView::colorsChanged);
    connect(this, &QTreeView::expanded, this, &BrowserOutlineView::saveExpandedNodes);
    connect(this, &QTreeView::collapsed, this, &BrowserOutlineView::saveExpandedNodes);

    const QStringList kept = BrowserPrefs::sharedPrefs().expandedNodeIdentifiers();
    std::map<QString, QString> paths;
    for (const QString &identifier : kept.isEmpty() ? firstExpandedNodes : kept) {
        const auto colon = identifier.indexOf(':');
        const QStringList numbers = identifier.left(colon).split(',');
        Node node;
        if (numbers.size() > 1)
            node.append(paths[numbers[0]]);
        if (numbers.size() > 2)
            node.append(paths[numbers[0] + ',' + numbers[1]]);
        node.append(identifier.mid(colon + 1));
        paths[identifier.left(colon)] = node.last();
        m_nodesToExpand.insert(node);
    }
    m_restoring.setSingleShot(true);
    connect(&m_restoring, &QTimer::timeout, this, &BrowserOutlineView::restoreRows);
    restoreRows();
}

void BrowserOutlineView::colorsChanged()
{
    const QColor background = FontsAndColorsPrefs::sharedPrefs().sidebarBgColor();
    if (palette().color(QPalette::Base) == background)
        return;
    QPalette colors;
    colors.setColor(QPalette::Base, background);
    setPalette(colors);
}

void BrowserOutlineView::changeEvent(QEvent *event)
{
    QTreeView::changeEvent(event);
    if (event->type() == QEvent::PaletteChange)
        colorsChanged(); // light and dark have their own
}

// ---- Selection

BrowserOutlineView::DirectoryList BrowserOutlineView::selectedDirectories() const
{
    QModelIndexList rows = selectionModel()->selectedRows();
    std::ranges::sort(rows, {}, [this](const QModelIndex &row) { return visualRect(row).top(); });
    DirectoryList directories;
    for (const QModelIndex &row : rows)
        directories.append(m_model->directory(row));
    return directories;
}

void BrowserOutlineView::selectDirectories(const DirectoryList &directories)
{
    if (directories == selectedDirectories())
        return;
    const QScopedValueRollback busy(m_isBusy, true);
    clearSelection();
    m_pathsToSelect.clear();
    for (const auto &directory : directories)
        m_pathsToSelect.push_back(directory->path());
    revealDirectories();
}

void BrowserOutlineView::selectionChanged(const QItemSelection &selected, const QItemSelection &deselected)
{
    QTreeView::selectionChanged(selected, deselected);
    if (m_isBusy)
        return;
    m_pathsToSelect.clear();
    if (!selectionModel()->selectedRows().isEmpty())
        Q_EMIT directoriesSelected();
}

// The base class would select a neighbour.
void BrowserOutlineView::rowsAboutToBeRemoved(const QModelIndex &parent, int start, int end)
{
    const QScopedValueRollback busy(m_isBusy, true);
    for (int row = start; row <= end; ++row) {
        for (QModelIndex i = currentIndex(); i.isValid(); i = i.parent()) {
            if (i == m_model->index(row, 0, parent)) {
                selectionModel()->clear();
                break;
            }
        }
    }
    QTreeView::rowsAboutToBeRemoved(parent, start, end);
}

void BrowserOutlineView::keyPressEvent(QKeyEvent *event)
{
    const QModelIndex current = currentIndex();
    const bool isOpen = isExpanded(current) || !m_model->hasChildren(current);
    const bool leaves = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter
        || (event->key() == Qt::Key_Right && (isOpen || event->modifiers() & Qt::ControlModifier));
    if (leaves && state() != EditingState)
        Q_EMIT left();
    else
        QTreeView::keyPressEvent(event);
}

// ---- Rows that become known

void BrowserOutlineView::rowsInserted(const QModelIndex &parent, int start, int end)
{
    QTreeView::rowsInserted(parent, start, end);
    if (!m_nodesToExpand.empty() || !m_pathsToSelect.empty())
        m_restoring.start(0);
}

void BrowserOutlineView::restoreRows()
{
    const QScopedValueRollback busy(m_isBusy, true);
    for (QModelIndex row = m_model->index(0, 0); row.isValid(); row = indexBelow(row)) {
        if (m_nodesToExpand.empty())
            break;
        if (m_nodesToExpand.erase(nodeOf(row)))
            expand(row);
    }
    revealDirectories();
}

void BrowserOutlineView::revealDirectories()
{
    std::erase_if(m_pathsToSelect, [this](const std::filesystem::path &path) {
        const QModelIndex row = m_model->indexTowards(path);
        if (!row.isValid())
            return false;
        if (m_model->directory(row)->path() != path) {
            if (m_model->canFetchMore(row))
                m_model->fetchMore(row);
            return false;
        }
        scrollTo(row); // opens the way
        selectionModel()->setCurrentIndex(row, QItemSelectionModel::Select);
        if (m_model->directory(row) == m_directoryToEdit) {
            m_directoryToEdit.reset();
            edit(row);
        }
        return true;
    });
}

// ---- Open rows over a restart

BrowserOutlineView::Node BrowserOutlineView::nodeOf(const QModelIndex &index) const
{
    Node node;
    for (QModelIndex row = index; row.isValid(); row = row.parent())
        node.prepend(pathOf(*m_model, row));
    if (node.size() > 3)
        node = {node[0], node[1], node.last()};
    return node;
}

void BrowserOutlineView::saveExpandedNodes()
{
    if (m_isBusy)
        return;
    QStringList identifiers;
    int heading = -1;
    int place = 0;
    for (QModelIndex row = m_model->index(0, 0); row.isValid(); row = indexBelow(row)) {
        const int level = levelOf(row);
        if (level == 0) {
            ++heading;
            place = 0;
        } else if (level == 1) {
            ++place;
        }
        if (!isExpanded(row))
            continue;
        QStringList numbers{QString::number(heading)};
        if (level > 0)
            numbers.append(QString::number(place));
        if (level > 1)
            numbers.append(QString());
        identifiers.append(numbers.join(',') + ':' + pathOf(*m_model, row));
    }
    BrowserPrefs::sharedPrefs().expandedNodeIdentifiers.set(identifiers);
}
