#pragma once

#include "CommandTarget.h"
#include "NamesView.h"
#include "SidebarModel.h"

#include <QTimer>
#include <QTreeView>

class ExpandedRows;
class SidebarDrops;

// The sidebar: shows the folders and tells which are chosen. Open rows are the same after a restart.
class BrowserOutlineView : public NamesView<QTreeView>, public CommandTarget {
    Q_OBJECT
public:
    using DirectoryList = SidebarModel::DirectoryList;

    explicit BrowserOutlineView(IVDirectoryRoot &root, QWidget *parent = nullptr);

    SidebarModel &sidebarModel() const { return *m_model; }
    DirectoryList selectedDirectories() const;
    // Opens the way to folders and selects them, as soon as their rows are known.
    void selectDirectories(const DirectoryList &directories);
    // The same on the user's behalf, so that it is told. Below a row, if the folder lies in that.
    void chooseDirectory(const std::shared_ptr<IVDirectory> &directory, const QModelIndex &start);
    // The row that these two select next shows its subfolders.
    void openNextSelection() { m_opensSelection = true; }
    // Lets the user change its name, and its settings if it has any, as soon as it is selected.
    void editDirectory(const std::shared_ptr<IVDirectory> &directory);
    // Selects a row alone and does the same.
    void editRow(const QModelIndex &row);
    // For a command that acts on these rows of a source.
    SidebarRequest request(const DirectoryList &directories);

Q_SIGNALS:
    void directoriesSelected(); // by the user
    // By a key that means nothing here. Whoever has the focus afterwards gets the key.
    void left();

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void changeEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void drawRow(
        QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &row) const override;
    void drawBranches(QPainter *painter, const QRect &rect, const QModelIndex &row) const override;
    QItemSelectionModel::SelectionFlags selectionCommand(
        const QModelIndex &row, const QEvent *event) const override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;
    void rowsAboutToBeRemoved(const QModelIndex &parent, int start, int end) override;
    void startDrag(Qt::DropActions actions) override;

private:
    // Folders to be selected when their rows are known.
    struct Wish {
        DirectoryList directories = {};
        QPersistentModelIndex start = {};
        bool isUsers = false;
    };
    // A selected folder whose row went. It may come back below the same entry, or have moved elsewhere.
    struct LostRow {
        std::shared_ptr<IVDirectory> directory;
        std::filesystem::path entry; // the place or volume
    };

    void colorsChanged();
    QPalette paletteOf(const QModelIndex &row) const;
    QModelIndex selectedRow() const;
    void wish(const Wish &wish);
    void forgetWishes();
    void grantWish();
    bool reveal(const IVDirectory &directory);
    bool isBack(const LostRow &lost) const;
    void rowsChanged();
    void showHeadings();
    void showInfo(const QModelIndex &row);
    void step(QModelIndex (QTreeView::*neighbour)(const QModelIndex &) const);
    void forward(const QKeyEvent &event, Qt::KeyboardModifiers modifiers);

    SidebarModel *const m_model;
    ExpandedRows *m_expandedRows = nullptr;
    SidebarDrops *m_drops = nullptr;
    Wish m_wish;
    QList<LostRow> m_lostRows;
    QList<std::shared_ptr<IVDirectory::Listing>> m_awaited; // below these, the wished rows may come
    std::shared_ptr<IVDirectory> m_directoryToEdit;
    QPersistentModelIndex m_menuRow; // while its menu is open
    QPersistentModelIndex m_infoRow; // at which this points
    QPointer<QWidget> m_info;
    QTimer m_rowsChange;
    bool m_hasSelected = false; // the window's first folders
    bool m_opensSelection = false;
    bool m_isBusy = false; // what happens is not the user's doing
};
