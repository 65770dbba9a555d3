#include "GoToFolderSheet.h"

#include "BrowserPrefs.h"
#include "DTCPathView.h"
#include "IVDirectoryRoot.h"
#include "entryNames.h"
#include "text.h"
#include "waitInBackground.h"

#include <QDialogButtonBox>
#include <QFile>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

// Asks its disk. A picture package isn't one.
KXFSRef nearestFolder(std::filesystem::path path)
{
    for (;; path = path.parent_path()) {
        const KXFSRef folder = KXFSRef::fsRefForPath(path);
        if (folder.isDirectory() && !entryNames::isPicturePackage(path.native()))
            return folder;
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
    IVDirectoryRoot &root = IVDirectoryRoot::sharedRoot();
    const std::filesystem::path path = m_pathView->path();
    std::shared_ptr<IVDirectory> directory = root.sourceAtPath(path); // such as a camera
    if (!directory) {
        const auto folder = std::make_shared<KXFSRef>();
        if (!waitInBackground({path}, [=] { *folder = nearestFolder(path); }))
            return;
        directory = root.directoryOf(*folder);
    }
    Q_EMIT chosen(directory);
    QDialog::accept();
}
