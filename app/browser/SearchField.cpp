#include "SearchField.h"

#include "icon.h"
#include "text.h"

#include <QAction>
#include <QMenu>

namespace {

constexpr int fieldWidth = 220;
// Who types on doesn't want the images of half a word.
constexpr int typingPause = 250; // milliseconds

struct Choice {
    SearchEngine::Mode mode;
    const char *title;
};

constexpr Choice choices[] = {
    {SearchEngine::Name, "Search"},
    {SearchEngine::NameOrMetadata, "Metadata"},
    {SearchEngine::Rated, "★ or better"},
    {SearchEngine::RatedTwoOrMore, "★★ or better"},
    {SearchEngine::RatedThreeOrMore, "★★★ or better"},
    {SearchEngine::RatedFourOrMore, "★★★★ or better"},
    {SearchEngine::RatedFive, "★★★★★"},
    {SearchEngine::Flagged, "Flagged"},
    {SearchEngine::Unrated, "Unrated"},
    {SearchEngine::Modified, "Modified"},
    {SearchEngine::Selected, "Selected"},
    {SearchEngine::WithLocation, "Geotagged"},
};

QString titleOf(SearchEngine::Mode mode)
{
    return text(std::ranges::find(choices, mode, &Choice::mode)->title);
}

} // namespace

SearchField::SearchField(QWidget *parent)
    : QLineEdit(parent)
    , m_menuAction(addAction(icon("search"), LeadingPosition))
{
    setFixedWidth(fieldWidth);
    setClearButtonEnabled(true);
    setPlaceholderText(titleOf(m_mode));
    m_typing.setSingleShot(true);
    m_typing.setInterval(typingPause);
    connect(m_menuAction, &QAction::triggered, this, &SearchField::showMenu);
    connect(this, &QLineEdit::textChanged, &m_typing, qOverload<>(&QTimer::start));
    connect(&m_typing, &QTimer::timeout, this, &SearchField::searchChanged);
    connect(this, &QLineEdit::returnPressed, this, [this] {
        m_typing.stop();
        Q_EMIT searchChanged();
    });
}

void SearchField::showMenu()
{
    QMenu menu;
    for (const Choice &choice : choices) {
        QAction *action = menu.addAction(titleOf(choice.mode), this, [=, this] { setMode(choice.mode); });
        action->setCheckable(true);
        action->setChecked(choice.mode == m_mode);
    }
    menu.exec(mapToGlobal(rect().bottomLeft()));
}

void SearchField::setMode(SearchEngine::Mode mode)
{
    m_mode = mode;
    setPlaceholderText(titleOf(mode));
    Q_EMIT searchChanged();
}
