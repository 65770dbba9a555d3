#pragma once

#include "Errand.h"
#include "UploaderController.h"
#include "WebService.h"

class DescriptionPane;
class KXProgressIndicator;
class QComboBox;
class QLabel;
class QLineEdit;

// Asks for account, album and descriptions, and starts the upload. The service must have an account.
class UploadWindow : public UploaderController {
    Q_OBJECT
public:
    UploadWindow(const WebService &service, const ImageList &images, QWidget *parent);

    void done(int result) override;

private:
    void addAlbumRows();
    WebAccountObject account() const; // as it is now
    void accountChosen();
    void fetchAlbums();
    void fetchEnded(const QString &problem);
    void signInAgain();
    void fillAlbums();
    void albumChosen();
    AlbumChoice album() const;
    void startUpload();

    const WebService &m_service;
    QList<WebAccountObject> m_accounts;
    QComboBox *const m_accountChoice;
    QComboBox *const m_albumChoice;
    KXProgressIndicator *const m_fetching;
    QLabel *const m_problem;
    QLineEdit *const m_albumName;
    QLineEdit *const m_albumDescription;
    QCheckBox *const m_replaces;
    DescriptionPane *const m_descriptions;
    Errand m_errand;
};
