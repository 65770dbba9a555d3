#pragma once

#include <functional>

#include <QApplication>

// Gives the program its name and icon, and keeps it running when a command fails in a way that nobody
// expected.
class VoskApplication : public QApplication {
public:
    VoskApplication(int &argc, char **argv);

    // Ends the program in good order without a question, whatever it waits for, also before exec().
    void terminate();
    bool isTerminating() const { return m_isTerminating; }

    // Asked before any other end: by the command, or with the last window.
    std::function<bool()> mayQuit;

    bool event(QEvent *event) override;
    bool notify(QObject *receiver, QEvent *event) override;

private:
    bool m_isTerminating = false;
    bool m_isAsking = false;
    bool m_mayQuit = false;
};
