#include "DTCPathView.h"

#include "IVDirectoryRoot.h"

#include <QFile>
#include <QKeyEvent>
#include <QStandardPaths>

namespace fs = std::filesystem;

namespace {

fs::path expanded(const QString &text)
{
    const QString home = QStandardPaths::writableLocation(QStandardPaths::HomeLocation);
    const bool isInHome = text == "~" || text.startsWith("~/");
    return QFile::encodeName(isInHome ? home + text.mid(1) : text).toStdString();
}

// The name of the first folder that begins like a path that isn't there. Those with the same letter cases go
// before the others.
QString completedName(const fs::path &typed)
{
    std::error_code error;
    if (fs::exists(typed, error))
        return {};
    const QString start = QFile::decodeName(typed.filename().c_str());
    const auto rank = [&](const QString &name) { return std::pair(!name.startsWith(start), name.toLower()); };
    QString first;
    for (fs::directory_iterator entry(typed.parent_path(), error), end; !error && entry != end;
         entry.increment(error)) {
        const QString name = QFile::decodeName(entry->path().filename().c_str());
        const bool isBetter =
            name.startsWith(start, Qt::CaseInsensitive) && (first.isEmpty() || rank(name) < rank(first));
        if (std::error_code unknown; isBetter && entry->is_directory(unknown))
            first = name;
    }
    return first;
}

} // namespace

fs::path DTCPathView::path() const
{
    return expanded(text());
}

bool DTCPathView::showsSuggestion() const
{
    // One that only changes letter cases selects nothing.
    const int start = hasSelectedText() ? selectionStart() : cursorPosition();
    const int end = hasSelectedText() ? selectionEnd() : cursorPosition();
    return text() == m_completed && start == m_typed.size() && end == text().size();
}

void DTCPathView::keyPressEvent(QKeyEvent *event)
{
    const bool isSuggested = showsSuggestion();
    const bool isOwnSelection = hasSelectedText() && !isSuggested;
    // Typing on leaves nothing of a suggestion, its letter cases included. Nor does Backspace, which also
    // takes the character before, or the suggestion would be back at once.
    const bool isTyping = !event->text().isEmpty() && event->text().front().isPrint();
    if (isSuggested && (isTyping || event->key() == Qt::Key_Backspace))
        setText(m_typed);
    const QString before = text();
    QLineEdit::keyPressEvent(event);
    if (text() != before && !isOwnSelection && event->key() != Qt::Key_Delete)
        complete();
}

// The folder's own letter cases are shown in place of the typed ones.
void DTCPathView::complete()
{
    m_question.request_stop();
    const QString typed = text();
    const fs::path path = this->path();
    if (!path.is_absolute())
        return;
    const auto suggest = [this, typed](const QString &name) {
        if (name.isEmpty() || text() != typed || cursorPosition() < typed.size() || hasSelectedText())
            return;
        m_completed = typed.left(typed.lastIndexOf('/') + 1) + name;
        m_typed = typed;
        setText(m_completed);
        setSelection(int(typed.size()), int(m_completed.size() - typed.size()));
    };
    m_question = IVDirectoryRoot::sharedRoot().ask(
        path, this, [path] { return completedName(path); }, suggest);
}
