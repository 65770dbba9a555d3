#include "SearchField.h"

#include "icon.h"
#include "text.h"

#include <QActionGroup>
#include <QKeyEvent>
#include <QMenu>

namespace {

constexpr int fieldWidth = 300;
constexpr int leastWidth = 140;
// Who types on doesn't want the images of half a word.
constexpr int typingPause = 250; // milliseconds

struct Choice {
    SearchEngine::Mode mode;
    const char *title;
};

constexpr Choice choices[] = {
    {SearchEngine::Name, "Search"},
    {SearchEngine::NameOrMetadata, "Metadata"},
    {SearchEngine::Metadata, "Metadata Without Names"},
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
    , m_menuAction(addAction(icon("search_menu"), LeadingPosition))
{
    setMinimumWidth(leastWidth);
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
    setClearButtonEnabled(true);
    setPlaceholderText(titleOf(m_mode));
    setAccessibleName(::text("Search"));
    m_menuAction->setToolTip(::text("Search Options"));
    m_typing.setSingleShot(true);
    m_typing.setInterval(typingPause);
    connect(m_menuAction, &QAction::triggered, this, &SearchField::showMenu);
    connect(this, &QLineEdit::textChanged, &m_typing, qOverload<>(&QTimer::start));
    connect(&m_typing, &QTimer::timeout, this, &SearchField::searchChanged);
}

void SearchField::clearSearchBox()
{
    if (text().isEmpty())
        return;
    clear();
    search();
}

void SearchField::showAll()
{
    clear();
    setMode(m_textMode);
}

QString SearchField::filterTitle() const
{
    return SearchEngine{m_mode}.isFilterEnabled() ? titleOf(m_mode) : QString();
}

QSize SearchField::sizeHint() const
{
    return {fieldWidth, QLineEdit::sizeHint().height()};
}

void SearchField::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        clearSearchBox();
    else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter || event->key() == Qt::Key_Down)
        search();
    else
        return QLineEdit::keyPressEvent(event);
    Q_EMIT left();
}

void SearchField::search()
{
    m_typing.stop();
    Q_EMIT searchChanged();
}

void SearchField::showMenu()
{
    QMenu menu;
    auto *group = new QActionGroup(&menu);
    for (const Choice &choice : choices) {
        QAction *action = menu.addAction(titleOf(choice.mode), this, [=, this] { setMode(choice.mode); });
        action->setActionGroup(group);
        action->setCheckable(true);
        action->setChecked(choice.mode == m_mode);
    }
    menu.exec(mapToGlobal(rect().bottomLeft()));
}

void SearchField::setMode(SearchEngine::Mode mode)
{
    m_mode = mode;
    setPlaceholderText(titleOf(mode));
    // An empty field may hide images now.
    const bool isFiltering = !filterTitle().isEmpty();
    m_menuAction->setIcon(
        isFiltering ? icon("search_menu", palette().color(QPalette::Link)) : icon("search_menu"));
    search();
    if (isFiltering)
        Q_EMIT left(); // for the images, which are all that is missing
    else
        m_textMode = mode;
}
