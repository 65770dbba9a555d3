#include "OpenPanel.h"

#include "text.h"

#include <QDialogButtonBox>
#include <QEvent>
#include <QHeaderView>
#include <QPushButton>
#include <QSplitter>
#include <QTreeView>

OpenPanel::OpenPanel(QWidget *window, const std::filesystem::path &folder)
    : QFileDialog(window, text("Open"), QFile::decodeName(folder.c_str()))
{
    setOption(DontUseNativeDialog);
    setFileMode(Directory);
    setNameFilter(text("All Files") + " (*)");
    setLabelText(FileName, text("Name:"));
    setLabelText(Accept, text("Open"));
    fitColumns();
    findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Open)->installEventFilter(this);
    resize(820, 520);
}

// The names get what the places and the other columns leave.
void OpenPanel::fitColumns()
{
    findChild<QSplitter *>()->setSizes({150, 650});
    QHeaderView *columns = findChild<QTreeView *>("treeView")->header();
    columns->setStretchLastSection(false);
    columns->setSectionResizeMode(QHeaderView::ResizeToContents);
    columns->setSectionResizeMode(0, QHeaderView::Stretch);
}

// A panel for folders greys its button for a file.
bool OpenPanel::eventFilter(QObject *watched, QEvent *event)
{
    auto *button = qobject_cast<QPushButton *>(watched);
    if (button && event->type() == QEvent::EnabledChange)
        button->setEnabled(true);
    return QFileDialog::eventFilter(watched, event);
}

std::filesystem::path OpenPanel::chosen() const
{
    return QFile::encodeName(selectedFiles().value(0)).toStdString();
}

void OpenPanel::accept()
{
    if (QFile::exists(selectedFiles().value(0)))
        QDialog::accept();
}
