#include "PlaceSearchField.h"

#include "icon.h"
#include "text.h"

#include <algorithm>

#include <QAbstractItemView>
#include <QCompleter>
#include <QLocale>
#include <QToolTip>

namespace {

constexpr int mostTowns = 10;

QString titleOfTown(const Atlas::Name &town)
{
    const QLocale::Territory country = QLocale::codeToTerritory(town.countryCode);
    return town.text + ", " + (country ? QLocale::territoryToString(country) : town.countryCode);
}

} // namespace

PlaceSearchField::PlaceSearchField(const MapGround &ground)
    : m_ground(ground)
{
    setPlaceholderText(::text("Find a Town"));
    setClearButtonEnabled(true);
    addAction(icon("search"), LeadingPosition);

    auto *offers = new QCompleter(&m_titles, this);
    offers->setCompletionMode(QCompleter::UnfilteredPopupCompletion);
    offers->setMaxVisibleItems(mostTowns);
    setCompleter(offers);
    connect(
        offers, qOverload<const QModelIndex &>(&QCompleter::activated), this, [this](const QModelIndex &row) {
            // Towns may share a title; Return means this one from now on.
            if (size_t(row.row()) < m_towns.size()) {
                m_towns = {m_towns[row.row()]};
                search();
            }
        });
    connect(this, &QLineEdit::textEdited, this, &PlaceSearchField::findTowns);
    connect(this, &QLineEdit::returnPressed, this, &PlaceSearchField::search);
    connect(&ground, &MapGround::atlasRead, this, [this] {
        findTowns();
        if (m_waitsForAtlas)
            search();
    });
}

void PlaceSearchField::findTowns()
{
    if (!m_ground.atlas())
        return;
    m_towns = m_ground.atlas()->findTowns(text(), mostTowns);
    QStringList titles;
    std::ranges::transform(m_towns, std::back_inserter(titles), titleOfTown);
    m_titles.setStringList(titles);
}

void PlaceSearchField::search()
{
    m_waitsForAtlas = !m_ground.atlas();
    if (!m_towns.empty())
        Q_EMIT found(m_towns.front().position);
    else if (!m_waitsForAtlas && !text().isEmpty())
        QToolTip::showText(mapToGlobal(rect().bottomLeft()), ::text("No town of this name was found."), this);
}
