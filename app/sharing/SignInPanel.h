#pragma once

#include "Errand.h"
#include "WebService.h"

#include <QDialog>

class QFormLayout;
class QLabel;
class QLineEdit;
class QPushButton;

// Sends the user to a service's page to sign in, and waits for the browser to come back or for the code. It
// is accepted when the credentials are in the keyring and the account is in the list, and deletes itself.
class SignInPanel : public QDialog {
    Q_OBJECT
public:
    SignInPanel(const WebAccountObject &account, QWidget *parent);
    ~SignInPanel() override;

    // An address that the browser has opened. Only the panel that waits for this very answer takes it.
    static void receiveCallback(const QUrl &address);

private:
    enum class Step { Ready, Asking, WaitingForBrowser, WaitingForCode, Redeeming };

    void addKeyFields();
    void goOn();
    void begin(bool wantsCode);
    void openPage(const PendingSignIn &pending);
    void redeem(const QString &code);
    void setStep(Step step, const QString &status);
    void updateButton();

    const WebAccountObject m_account;
    const WebService &m_service;
    Step m_step = Step::Ready;
    PendingSignIn m_pending;
    bool m_mayHaveStored = false;

    QFormLayout *const m_form;
    QLineEdit *m_key = nullptr; // only where the build has none
    QLineEdit *m_secret = nullptr;
    QLineEdit *const m_code;
    QLabel *const m_status;
    QPushButton *m_goOn;
    QPushButton *m_useCode;
    Errand m_errand;
};
