#include "HelpWindow.h"

#include "mainMenu.h"
#include "text.h"
#include "theme.h"

#include <QFile>
#include <QHBoxLayout>
#include <QListWidget>
#include <QRegularExpression>
#include <QScrollBar>
#include <QTextBrowser>
#include <QTextDocumentFragment>
#include <QVBoxLayout>

namespace {

QString helpSource(const QString &name)
{
    QFile file(":/help/" + name + ".html");
    return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

QString menuShortcutTables()
{
    QString html;
    for (const MenuShortcuts &menu : menuShortcuts()) {
        html += "<h3>" + text("%1 menu", {menu.title}).toHtmlEscaped() + "</h3><table width='100%'>";
        for (const auto &[title, keys] : menu.commands)
            html += "<tr><td width='50%'>" + title.toHtmlEscaped() + "<td>" + keys.toHtmlEscaped();
        html += "</table>";
    }
    return html;
}

} // namespace

QTextBrowser *helpPage(const QString &name)
{
    auto *page = new QTextBrowser;
    page->setFrameShape(QFrame::NoFrame);
    page->setAccessibleName(text("Text"));
    page->setOpenExternalLinks(true);
    page->document()->setDocumentMargin(2 * look::margin);
    page->document()->setDefaultStyleSheet("h2 { margin-top: 28px } p, li { line-height: 125% } "
                                           "td, th { padding: 2px 12px 2px 0; text-align: left }");
    page->setHtml(helpSource(name).replace("<!-- menus -->", menuShortcutTables()));
    return page;
}

HelpWindow::HelpWindow()
    : m_contents(new QListWidget)
    , m_page(helpPage("index"))
{
    setWindowTitle(text("Help"));
    m_contents->setFrameShape(QFrame::NoFrame);
    m_contents->setAccessibleName(text("Contents"));
    m_contents->viewport()->setAutoFillBackground(false);
    const QRegularExpression heading("<h2><a name=\"(\\w+)\">(.+)</a></h2>");
    for (const QRegularExpressionMatch &chapter : heading.globalMatch(helpSource("index"))) {
        auto *item = new QListWidgetItem(
            QTextDocumentFragment::fromHtml(chapter.captured(2)).toPlainText(), m_contents);
        item->setData(Qt::UserRole, chapter.captured(1));
        item->setSizeHint({0, look::rowHeight});
    }
    m_contents->setFixedWidth(fontMetrics().averageCharWidth() * 34);
    const auto scrollTo = [this](const QListWidgetItem *item) {
        if (!item)
            return;
        m_page->scrollToAnchor(item->data(Qt::UserRole).toString());
        m_page->verticalScrollBar()->setValue(m_page->verticalScrollBar()->value() - look::margin);
    };
    connect(m_contents, &QListWidget::currentItemChanged, m_page, scrollTo);
    connect(m_contents, &QListWidget::itemClicked, m_page, scrollTo);

    setCentralWidget(new QWidget);
    auto *row = new QHBoxLayout(centralWidget());
    row->setContentsMargins(look::spacing, 0, 0, 0);
    auto *side = new QVBoxLayout;
    side->setContentsMargins(0, look::margin, 0, 0);
    side->addWidget(m_contents);
    row->addLayout(side);
    row->addWidget(m_page);
    resize(880, 660);
}

void HelpWindow::showAnchor(const QString &anchor)
{
    int row = m_contents->count() - 1;
    while (row > 0 && '#' + m_contents->item(row)->data(Qt::UserRole).toString() != anchor)
        --row;
    m_contents->setCurrentRow(-1); // the user may have read on
    m_contents->setCurrentRow(row);
}
