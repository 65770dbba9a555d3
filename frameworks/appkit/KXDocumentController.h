#pragma once

#include <functional>

#include <QPointer>
#include <QWidget>

// What a window or a tab shows. Its window title names it.
class KXDocument : public QWidget {
public:
    virtual bool supportsTabs() const { return false; }
};

// Opens documents in windows of their own, or as tabs beside the current one. A document ends with its tab or
// window.
class KXDocumentController {
public:
    explicit KXDocumentController(std::function<KXDocument *()> makeUntitled);

    KXDocument *openUntitledDocument();
    // None without a current document. A window of its own unless both documents support tabs.
    KXDocument *newTabDocument();
    // That of the active window, else the one opened last.
    KXDocument *currentDocument() const;

private:
    const std::function<KXDocument *()> m_makeUntitled;
    QPointer<KXDocument> m_last;
};
