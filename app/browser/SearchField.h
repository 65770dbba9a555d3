#pragma once

#include "SearchEngine.h"

#include <QLineEdit>
#include <QTimer>

// Chooses the images that a window shows: by a text, or by what its menu offers.
class SearchField : public QLineEdit {
    Q_OBJECT
public:
    explicit SearchField(QWidget *parent = nullptr);

    SearchEngine searchEngine() const { return {m_mode, text()}; }

Q_SIGNALS:
    void searchChanged();

private:
    void showMenu();
    void setMode(SearchEngine::Mode mode);

    SearchEngine::Mode m_mode = SearchEngine::Name;
    QAction *m_menuAction;
    QTimer m_typing;
};
