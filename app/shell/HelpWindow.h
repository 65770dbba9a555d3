#pragma once

#include "KXWindow.h"

class QListWidget;
class QTextBrowser;

// A page of resources/help. Links that lead elsewhere open in the user's web browser.
QTextBrowser *helpPage(const QString &name);

// The help book beside the list of its chapters. Each has the anchor that its heading names.
class HelpWindow : public KXWindow {
public:
    HelpWindow();

    // "#shortcuts". The beginning for one that the book doesn't have.
    void showAnchor(const QString &anchor);

private:
    QListWidget *const m_contents;
    QTextBrowser *const m_page;
};
