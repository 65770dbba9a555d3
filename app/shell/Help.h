#pragma once

#include <QObject>
#include <QPointer>
#include <QUrl>

class CommandTarget;
class HelpWindow;

// The commands of the Help menu and their windows, which are made when they are asked for. Every help button
// ends here.
class Help : public QObject {
    Q_OBJECT

public:
    explicit Help(CommandTarget &commands);
    ~Help() override;

private Q_SLOTS:
    void showAnchorHelp(const QUrl &address);

private:
    void showAcknowledgments();
    void showAboutBox();

    QPointer<HelpWindow> m_book;
    QPointer<QWidget> m_acknowledgments;
    QPointer<QWidget> m_about;
};
