#include "Help.h"

#include "HelpWindow.h"
#include "KXAboutWindowController.h"
#include "bringToFront.h"
#include "helpButton.h"
#include "shellOptions.h"
#include "text.h"

#include <QDesktopServices>
#include <QScreen>
#include <QTextBrowser>

namespace {

void showCentred(QWidget &window)
{
    window.setAttribute(Qt::WA_DeleteOnClose);
    // One that the user has put aside stays there.
    if (!window.isVisible())
        window.move(window.screen()->availableGeometry().center() - window.rect().center());
    bringToFront(window);
}

} // namespace

Help::Help(CommandTarget &commands)
{
    QDesktopServices::setUrlHandler(helpScheme, this, "showAnchorHelp");
    commands.addCommand("showHelp", [this] { showAnchorHelp({}); });
    commands.addCommand("showShortcutsHelp", [this] { showAnchorHelp(QUrl("#shortcuts")); });
    commands.addCommand("showAcknowledgments", [this] { showAcknowledgments(); });
    commands.addCommand("showAboutBox", [this] { showAboutBox(); });
    commands.addCommand(
        "showPrivacyPolicy", [] { QDesktopServices::openUrl(QUrl(shellOptions::privacyPolicy)); });
    commands.addCommand("showFeedback", [] { QDesktopServices::openUrl(QUrl(shellOptions::feedback)); });
}

Help::~Help()
{
    QDesktopServices::unsetUrlHandler(helpScheme);
}

void Help::showAnchorHelp(const QUrl &address)
{
    if (!m_book)
        m_book = new HelpWindow;
    showCentred(*m_book);
    m_book->showAnchor('#' + address.fragment());
}

void Help::showAcknowledgments()
{
    if (!m_acknowledgments) {
        auto *window = new KXWindow;
        window->setWindowTitle(text("Acknowledgments"));
        window->setCentralWidget(helpPage("Acknowledgments"));
        window->resize(760, 660);
        m_acknowledgments = window;
    }
    showCentred(*m_acknowledgments);
}

void Help::showAboutBox()
{
    if (!m_about)
        m_about = new KXAboutWindowController;
    showCentred(*m_about);
}
