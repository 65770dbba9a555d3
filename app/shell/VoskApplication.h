#pragma once

#include <QApplication>

// Gives the program its name and icon, and keeps it running when a command fails in a way that nobody
// expected.
class VoskApplication : public QApplication {
public:
    VoskApplication(int &argc, char **argv);

    // Ends the program in good order without a question, whatever it waits for, also before exec().
    void terminate();
    bool isTerminating() const { return m_isTerminating; }

    bool notify(QObject *receiver, QEvent *event) override;

private:
    bool m_isTerminating = false;
};
