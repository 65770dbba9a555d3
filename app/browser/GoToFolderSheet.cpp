#include "GoToFolderSheet.h"

#include "BrowserPrefs.h"
#include "DTCPathView.h"
#include "IVDirectoryRoot.h"
#include "text.h"

#include <QDialogButtonBox>
#include <QFile>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

std::shared_ptr<IVDirectory> nearestDirectory(std::filesystem::path path)
{
    for (;; path = path.parent_path()) {
        const auto directory = IVDirectoryRoot::sharedRoot().directoryAtPath(path);
        if (directory || !path.has_relative_path())
            return directory;
    }
}

} // namespace

GoToFolderSheet::GoToFolderSheet(const std::filesystem::path &shownFolder, QWidget *browser)
    : QDialog(browser)
    , m_pathView(new DTCPathView)
{
    setWindowTitle(text("Go to Folder"));
    setAttribute(Qt::WA_DeleteOnClose);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
    QPushButton *go = buttons->addButton(text("Go"), QDialogButtonBox::AcceptRole);
    connect(buttons, &QDialogButtonBox::accepted, this, &GoToFolderSheet::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &GoToFolderSheet::reject);

    auto *column = new QVBoxLayout(this);
    column->setSizeConstraint(QLayout::SetFixedSize);
    auto *label = new QLabel(text("Go to the folder:"));
    label->setBuddy(m_pathView);
    column->addWidget(label);
    column->addWidget(m_pathView);
    column->addWidget(buttons);
    go->setDefault(true);

    const QString typed = BrowserPrefs::sharedPrefs().goToFolderPath();
    const auto validate = [=, this] { go->setEnabled(m_pathView->path().is_absolute()); };
    m_pathView->setMinimumWidth(420);
    m_pathView->setText(typed.isEmpty() ? QFile::decodeName(shownFolder.c_str()) : typed);
    m_pathView->selectAll();
    connect(m_pathView, &QLineEdit::textChanged, go, validate);
    validate();
}

void GoToFolderSheet::accept()
{
    BrowserPrefs::sharedPrefs().goToFolderPath.set(m_pathView->text());
    if (const auto directory = nearestDirectory(m_pathView->path()))
        Q_EMIT chosen(directory);
    QDialog::accept();
}
