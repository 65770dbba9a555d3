#include "mnemonics.h"

#include <utility>

#include <QAction>
#include <QMenu>
#include <QRegularExpression>
#include <QSet>

namespace {

// False when the pattern finds no free letter.
bool markLetter(QAction &entry, const QRegularExpression &pattern, QSet<QChar> &taken)
{
    QString title = entry.text();
    for (auto letters = pattern.globalMatch(title.section('\t', 0, 0)); letters.hasNext();) {
        const qsizetype place = letters.next().capturedStart();
        if (taken.contains(title[place].toLower()))
            continue;
        taken.insert(title[place].toLower());
        entry.setText(title.insert(place, '&'));
        return true;
    }
    return false;
}

// Null without one. Two ampersands stand for one that is shown.
QChar markedLetter(QString title)
{
    const qsizetype mark = title.remove("&&").indexOf('&');
    return mark >= 0 && mark + 1 < title.size() ? title[mark + 1].toLower() : QChar();
}

} // namespace

void assignMnemonics(QMenu &menu)
{
    QSet<QChar> taken;
    QList<QAction *> unmarked;
    for (QAction *entry : menu.actions()) {
        if (const QChar letter = markedLetter(entry->text()); !letter.isNull())
            taken.insert(letter);
        else if (entry->isVisible())
            unmarked.append(entry);
    }
    for (const char *places : {"^\\p{L}", "(?<= )\\p{Lu}", "\\p{L}"}) {
        const QRegularExpression pattern(places);
        QList<QAction *> left;
        for (QAction *entry : std::as_const(unmarked)) {
            if (!markLetter(*entry, pattern, taken))
                left.append(entry);
        }
        unmarked = left;
    }
}
