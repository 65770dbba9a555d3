#include "DTCPathView.h"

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

} // namespace

fs::path DTCPathView::path() const
{
    return expanded(text());
}

void DTCPathView::keyPressEvent(QKeyEvent *event)
{
    // What was suggested goes with the character before it.
    const bool isSuggestion = selectionStart() > 0 && selectionEnd() == text().size();
    if (event->key() == Qt::Key_Backspace && isSuggestion)
        setSelection(selectionStart() - 1, int(text().size()) - selectionStart() + 1);

    const QString before = text();
    QLineEdit::keyPressEvent(event);
    if (text() != before && !event->text().isEmpty() && event->text().front().isPrint())
        complete();
}

// With the first folder whose name begins so. Its own letter cases replace the typed ones.
void DTCPathView::complete()
{
    const QString typed = text();
    const auto slash = typed.lastIndexOf('/');
    const QString start = typed.mid(slash + 1);
    std::error_code error;
    if (slash < 0 || start.isEmpty() || cursorPosition() < typed.size())
        return;
    for (const fs::directory_entry &entry : fs::directory_iterator(expanded(typed.left(slash + 1)), error)) {
        const QString name = QFile::decodeName(entry.path().filename().c_str());
        if (!name.startsWith(start, Qt::CaseInsensitive) || !entry.is_directory(error))
            continue;
        setText(typed.left(slash + 1) + name);
        setSelection(int(typed.size()), int(text().size() - typed.size()));
        return;
    }
}
