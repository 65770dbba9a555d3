#include "KXDocumentController.h"

#include <QApplication>
#include <QTabWidget>

#include "KXWindowController.h"

namespace {

class DocumentWindow : public KXWindowController {
public:
    DocumentWindow()
    {
        setAttribute(Qt::WA_DeleteOnClose);
        setCentralWidget(m_tabs);
        m_tabs->setDocumentMode(true);
        m_tabs->setTabBarAutoHide(true);
        m_tabs->setTabsClosable(true);
        connect(m_tabs, &QTabWidget::tabCloseRequested, m_tabs,
            [this](int index) { delete m_tabs->widget(index); });
    }

    KXDocument *current() const { return static_cast<KXDocument *>(m_tabs->currentWidget()); }

    KXDocument *add(KXDocument *document)
    {
        m_tabs->setCurrentIndex(m_tabs->addTab(document, document->windowTitle().replace('&', "&&")));
        show();
        return document;
    }

private:
    QTabWidget *const m_tabs = new QTabWidget;
};

} // namespace

KXDocumentController::KXDocumentController(std::function<KXDocument *()> makeUntitled)
    : m_makeUntitled(std::move(makeUntitled))
{
}

KXDocument *KXDocumentController::openUntitledDocument()
{
    return m_last = (new DocumentWindow)->add(m_makeUntitled());
}

KXDocument *KXDocumentController::newTabDocument()
{
    const KXDocument *current = currentDocument();
    if (!current)
        return nullptr;
    KXDocument *document = m_makeUntitled();
    auto *window = current->supportsTabs() && document->supportsTabs()
        ? static_cast<DocumentWindow *>(current->window())
        : new DocumentWindow;
    return m_last = window->add(document);
}

KXDocument *KXDocumentController::currentDocument() const
{
    const auto *window = dynamic_cast<DocumentWindow *>(QApplication::activeWindow());
    return window ? window->current() : m_last.data();
}
