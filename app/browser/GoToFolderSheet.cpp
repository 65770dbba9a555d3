#include "GoToFolderSheet.h"

#include "BrowserPrefs.h"
#include "DTCPathView.h"
#include "IVDirectoryRoot.h"
#include "VolumeTable.h"
#include "alert.h"
#include "text.h"

#include <fcntl.h>

#include <QDialogButtonBox>
#include <QFile>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

// The system may remember it: only who opens it asks the disk.
bool isThere(const std::filesystem::path &mount)
{
    const FileDescriptor opened(open(mount.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    std::error_code error;
    return std::filesystem::exists(mount, error);
}

// None when its disk doesn't answer: what lies above that is no answer.
std::shared_ptr<IVDirectory> nearestDirectory(std::filesystem::path path)
{
    IVDirectoryRoot &root = IVDirectoryRoot::sharedRoot();
    const auto volume = VolumeTable::shared().volumeOf(path);
    if (volume && !root.askBriefly(path, [volume] { return isThere(volume->path); }).value_or(false))
        return nullptr;
    for (;; path = path.parent_path()) {
        const auto directory = root.directoryAtPath(path);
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
    const auto directory = nearestDirectory(m_pathView->path());
    if (!directory) {
        alert(this, text("The folder can't be opened."), text("The disk doesn't answer."));
        return;
    }
    Q_EMIT chosen(directory);
    QDialog::accept();
}
