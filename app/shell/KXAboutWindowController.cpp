#include "KXAboutWindowController.h"

#include "HelpWindow.h"
#include "shellOptions.h"
#include "text.h"
#include "theme.h"

#include <QLabel>
#include <QTextBrowser>
#include <QVBoxLayout>

KXAboutWindowController::KXAboutWindowController()
{
    setWindowTitle(text("About"));
    auto *picture = new QLabel;
    picture->setPixmap(windowIcon().pixmap(96));
    auto *name = new QLabel("<h1>Vosk</h1>");
    name->setTextFormat(Qt::RichText);
    auto *version = new QLabel(text("Version %1 (%2)", {VOSK_VERSION, shellOptions::buildDate}));
    version->setTextInteractionFlags(Qt::TextSelectableByMouse);

    QTextBrowser *credits = helpPage("Credits");
    credits->document()->setDocumentMargin(look::margin);
    auto *address = new QLabel;
    address->setFont(smallFont());
    connect(credits, &QTextBrowser::highlighted, address, [address](const QUrl &link) {
        if (!link.isEmpty())
            address->setText(link.toDisplayString());
    });

    setCentralWidget(new QWidget);
    auto *column = new QVBoxLayout(centralWidget());
    for (QLabel *label : {picture, name, version})
        column->addWidget(label, 0, Qt::AlignHCenter);
    column->addWidget(credits, 1);
    column->addWidget(address, 0, Qt::AlignHCenter);
    resize(420, 360);
}
