#include "mnemonics.h"

#include <utility>

#include <QAbstractButton>
#include <QAction>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QMenu>
#include <QMessageBox>
#include <QRegularExpression>
#include <QSet>

namespace {

// False when the pattern finds no free letter.
template <typename Entry> bool markLetter(Entry &entry, const QRegularExpression &pattern, QSet<QChar> &taken)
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

template <typename Entry> void markLetters(QList<Entry *> unmarked, QSet<QChar> taken)
{
    for (const char *places : {"^\\p{L}", "(?<= )\\p{Lu}", "\\p{L}"}) {
        const QRegularExpression pattern(places);
        QList<Entry *> left;
        for (Entry *entry : std::as_const(unmarked)) {
            if (!markLetter(*entry, pattern, taken))
                left.append(entry);
        }
        unmarked = left;
    }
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
    markLetters(unmarked, taken);
}

void assignMnemonics(QDialogButtonBox &buttons)
{
    QSet<QChar> taken;
    for (const QLabel *label : buttons.window()->findChildren<QLabel *>()) {
        if (label->buddy())
            taken.insert(markedLetter(label->text()));
    }
    for (const QAbstractButton *button : buttons.window()->findChildren<QAbstractButton *>())
        taken.insert(markedLetter(button->text()));
    QList<QAbstractButton *> unmarked = buttons.buttons();
    if (const auto *alert = qobject_cast<const QMessageBox *>(buttons.window()); alert && alert->checkBox())
        unmarked.append(alert->checkBox());
    unmarked.removeIf([](const auto *button) { return !markedLetter(button->text()).isNull(); });
    markLetters(unmarked, taken);
}
