#include "fileDialogs.h"

#include <QDialogButtonBox>
#include <QEvent>
#include <QFileDialog>
#include <QHeaderView>
#include <QPushButton>
#include <QSplitter>
#include <QTreeView>

namespace {

class AlwaysEnabled : public QObject {
public:
    explicit AlwaysEnabled(QPushButton &button)
        : QObject(&button)
        , m_button(button)
    {
        button.installEventFilter(this);
    }

private:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::EnabledChange)
            m_button.setEnabled(true);
        return false;
    }

    QPushButton &m_button;
};

} // namespace

void letChooseSeveral(QFileDialog &dialog)
{
    for (const char *name : {"listView", "treeView"})
        dialog.findChild<QAbstractItemView *>(name)->setSelectionMode(QAbstractItemView::ExtendedSelection);
}

void fitFileColumns(QFileDialog &dialog)
{
    dialog.findChild<QSplitter *>()->setSizes({150, 650});
    QHeaderView *columns = dialog.findChild<QTreeView *>("treeView")->header();
    columns->setStretchLastSection(false);
    columns->setSectionResizeMode(QHeaderView::ResizeToContents);
    columns->setSectionResizeMode(0, QHeaderView::Stretch);
    columns->hideSection(2); // kinds, which the names' endings tell; its menu shows them
}

void keepButtonEnabled(QFileDialog &dialog)
{
    const bool isSaving = dialog.acceptMode() == QFileDialog::AcceptSave;
    auto *buttons = dialog.findChild<QDialogButtonBox *>();
    new AlwaysEnabled(*buttons->button(isSaving ? QDialogButtonBox::Save : QDialogButtonBox::Open));
}
