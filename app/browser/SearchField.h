#pragma once

#include "SearchEngine.h"

#include <QLineEdit>
#include <QTimer>

// Chooses the images that a window shows: by a text, or by what its menu offers.
class SearchField : public QLineEdit {
    Q_OBJECT
public:
    explicit SearchField(QWidget *parent = nullptr);

    SearchEngine searchEngine() const { return {m_mode, text(), m_textMode}; }
    // Takes the text away, and searches again at once.
    void clearSearchBox();
    // The title of the choice that hides images without any text; empty while there is none.
    QString filterTitle() const;
    void showAll(); // ends it, and takes the text away as well

Q_SIGNALS:
    void searchChanged();
    void left(); // by a key, for what was found

private:
    QSize sizeHint() const override;
    void keyPressEvent(QKeyEvent *event) override;
    void search();
    void showMenu();
    void setMode(SearchEngine::Mode mode);

    SearchEngine::Mode m_mode = SearchEngine::Name;
    SearchEngine::Mode m_textMode = SearchEngine::Name; // the last choice that looks for text
    QAction *m_menuAction;
    QTimer m_typing;
};
