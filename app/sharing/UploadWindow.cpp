#include "UploadWindow.h"

#include "DescriptionPane.h"
#include "IVObjectsController.h"
#include "KXFileOperation.h"
#include "KXProgressIndicator.h"
#include "SignInPanel.h"
#include "WebAccountsPrefs.h"
#include "alert.h"
#include "sharingLabels.h"
#include "text.h"
#include "theme.h"

#include <algorithm>

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>

namespace {

// What an entry of the album menu stands for. Those of existing albums have their id as well.
enum AlbumEntry { NewAlbum, NoAlbum, ExistingAlbum };
constexpr int albumIdRole = Qt::UserRole + 1;

QString publishQuestion(const WebService &service, qsizetype count)
{
    return count == 1
        ? text("Would you like to publish this photo to %1?", {service.name})
        : text("Would you like to publish these %1 photos to %2?", {QString::number(count), service.name});
}

QString windowSizeKey(const WebService &service)
{
    return service.name + "PanesSize";
}

} // namespace

UploadWindow::UploadWindow(const WebService &service, const ImageList &images, QWidget *parent)
    : UploaderController(images, service.icon, publishQuestion(service, images.size()), text("Publish"),
        '#' + service.name.toLower(), parent)
    , m_service(service)
    , m_accounts(WebAccountsPrefs::sharedPrefs().accountsWithName(service.name))
    , m_accountChoice(new QComboBox)
    , m_albumChoice(new QComboBox)
    , m_fetching(new KXProgressIndicator)
    , m_problem(wrappedLabel())
    , m_albumName(new QLineEdit)
    , m_albumDescription(new QLineEdit)
    , m_replaces(new QCheckBox(text("Replace what the album holds")))
    , m_descriptions(new DescriptionPane(service, images.size()))
{
    setWindowTitle(service.name);
    addAlbumRows();
    addSettings(service.has(WebService::TakesMovies));
    addSidePane(m_descriptions);
    m_albumName->setFocus();

    connect(m_accountChoice, &QComboBox::activated, this, &UploadWindow::accountChosen);
    connect(m_albumChoice, &QComboBox::currentIndexChanged, this, &UploadWindow::albumChosen);
    connect(m_list, &IVObjectsController::selectionDidChange, this,
        [this] { m_descriptions->setImage(m_list->selectedImage()); });
    for (const WebAccountObject &account : m_accounts)
        m_accountChoice->addItem(account.username());
    accountChosen();
    m_list->selectImages({this->images().first()});

    const QVariantList size = Settings::shared().value(windowSizeKey(service)).toList();
    resize(QSize(size.value(0, 820).toInt(), size.value(1).toInt()).expandedTo(sizeHint()));
}

void UploadWindow::addAlbumRows()
{
    m_albumChoice->setObjectName("album");
    m_albumChoice->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    m_albumName->setObjectName("albumName");
    if (m_service.has(WebService::MakesPublicAlbums))
        m_albumName->setPlaceholderText(text("The album will be public"));
    m_fetching->setFixedSize(16, 16);
    auto *album = new QHBoxLayout;
    album->setSpacing(look::spacing);
    album->addWidget(m_albumChoice, 1);
    album->addWidget(m_fetching);

    form().addRow(text("Account:"), m_accountChoice);
    form().addRow(text("Album:"), album);
    form().addRow(QString(), m_problem);
    form().addRow(text("Name:"), m_albumName);
    form().addRow(text("Description:"), m_albumDescription);
    form().addRow(QString(), m_replaces);
    form().setRowVisible(m_albumDescription, m_service.has(WebService::DescribesAlbums));
    form().setRowVisible(m_replaces, m_service.has(WebService::ArrangesAlbums));
}

WebAccountObject UploadWindow::account() const
{
    return WebAccountsPrefs::sharedPrefs().present(m_accounts[m_accountChoice->currentIndex()]);
}

void UploadWindow::accountChosen()
{
    const QVariantMap info = account().info;
    const ShareSettings standard;
    setSettings(
        {info.value("maxSize", standard.maxSize).toInt(), info.value("quality", standard.quality).toDouble(),
            info.value("exportExif", standard.exportExif).toBool()});
    m_descriptions->setAccountInfo(info);
    fetchAlbums();
}

void UploadWindow::fetchAlbums()
{
    fillAlbums();
    form().setRowVisible(m_problem, false);
    m_fetching->show();
    m_fetching->startAnimation();
    m_errand.run(
        [this, account = account()](const std::stop_token &stop) -> Errand::Sequel {
            try {
                return [this, account, albums = m_service.signedInClient(account, stop)->fetchAlbums()] {
                    WebAccountsPrefs::sharedPrefs().change(account, albums);
                    fetchEnded({});
                };
            } catch (const NotSignedIn &error) {
                return [this, reason = QString(error.what())] {
                    fetchEnded(reason);
                    signInAgain();
                };
            }
        },
        [this](const QString &reason) { fetchEnded(reason); });
}

void UploadWindow::fetchEnded(const QString &problem)
{
    m_fetching->hide();
    m_problem->setText(problem);
    form().setRowVisible(m_problem, !problem.isEmpty());
    fillAlbums();
}

void UploadWindow::signInAgain()
{
    auto *panel = new SignInPanel(account(), this);
    connect(panel, &QDialog::accepted, this, [this] {
        m_accountChoice->setItemText(m_accountChoice->currentIndex(), account().username());
        fetchAlbums();
    });
    panel->open();
}

// The choice stays, if it is still there.
void UploadWindow::fillAlbums()
{
    const WebAccountObject account = this->account();
    const QVariant kind = m_albumChoice->currentData();
    const QVariant id = m_albumChoice->currentData(albumIdRole);
    m_albumChoice->clear();
    if (account.canCreateNewAlbums())
        m_albumChoice->addItem(text("New Album"), int(NewAlbum));
    if (m_service.has(WebService::NeedsNoAlbum))
        m_albumChoice->addItem(text("No Album"), int(NoAlbum));
    const QList<Album> albums = account.albums();
    if (!albums.isEmpty())
        m_albumChoice->insertSeparator(m_albumChoice->count());
    for (const Album &album : albums) {
        m_albumChoice->addItem(album.title, int(ExistingAlbum));
        m_albumChoice->setItemData(m_albumChoice->count() - 1, album.id, albumIdRole);
    }
    const int same = id.isValid() ? m_albumChoice->findData(id, albumIdRole) : m_albumChoice->findData(kind);
    m_albumChoice->setCurrentIndex(kind.isValid() ? std::max(same, 0) : 0);
}

void UploadWindow::albumChosen()
{
    const int kind = m_albumChoice->currentData().toInt();
    m_albumName->setEnabled(kind == NewAlbum);
    m_albumDescription->setEnabled(kind == NewAlbum);
    m_replaces->setEnabled(kind == ExistingAlbum);
}

AlbumChoice UploadWindow::album() const
{
    switch (m_albumChoice->currentData().toInt()) {
    case NewAlbum:
        return {{.title = m_albumName->text().trimmed()}, m_albumDescription->text()};
    case ExistingAlbum:
        return {{m_albumChoice->currentData(albumIdRole).toString(), m_albumChoice->currentText()}, {},
            m_replaces->isChecked()};
    default:
        return {};
    }
}

void UploadWindow::done(int result)
{
    if (result == Accepted && m_albumChoice->currentData() == int(NewAlbum) && !album().isNew()) {
        alert(this, text("Empty field"), text("Please compile the album name"));
        return m_albumName->setFocus();
    }
    m_errand.cancel();
    Settings::shared().set(windowSizeKey(m_service), QVariantList{qint64(width()), qint64(height())});
    if (result == Accepted)
        startUpload();
    UploaderController::done(result);
}

void UploadWindow::startUpload()
{
    const ShareSettings chosen = settings();
    WebAccountsPrefs::sharedPrefs().change(account(),
        {{"maxSize", qint64(chosen.maxSize)}, {"quality", chosen.quality},
            {"exportExif", chosen.exportExif}});
    KXFileOperation::sharedFileOperation().addFileOperation(
        std::make_shared<UploadTask>(account(), m_descriptions->entries(images()), album(), chosen));
}
