#pragma once

#include <filesystem>
#include <stop_token>

#include <QLineEdit>

// A field for the path of a folder. It completes names while the user types: what it suggests is selected, so
// that typing on replaces it.
class DTCPathView : public QLineEdit {
    Q_OBJECT
public:
    using QLineEdit::QLineEdit;

    std::filesystem::path path() const; // "~" stands for the home folder

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    bool showsSuggestion() const;
    void complete();

    QString m_typed; // before the last suggestion
    QString m_completed; // with it
    std::stop_source m_question{std::nostopstate};
};
