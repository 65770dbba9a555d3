#include "BrowserPrefs.h"

#include <QLocale>

int BrowserPrefs::browserDetailView(int view) const
{
    if (view % 2 == 1)
        return view == 3;
    return m_detailViews[view / 2]() == 1;
}

void BrowserPrefs::setBrowserDetailView(int view, int detailView)
{
    if (view % 2 == 0)
        m_detailViews[view / 2].set(detailView);
}

void BrowserPrefs::addToUserPlaces(const std::filesystem::path &place)
{
    std::vector<std::filesystem::path> places = userPlaces();
    if (std::ranges::find(places, place) != places.end())
        return;
    places.push_back(place);
    userPlaces.set(places);
}

void BrowserPrefs::removeFromUserPlaces(const std::filesystem::path &place)
{
    std::vector<std::filesystem::path> places = userPlaces();
    if (std::erase(places, place) > 0)
        userPlaces.set(places);
}

bool BrowserPrefs::isClockHalved()
{
    return QLocale().timeFormat(QLocale::ShortFormat).contains("ap", Qt::CaseInsensitive);
}

QString BrowserPrefs::standardDate(const QDateTime &date) const
{
    return QLocale().toString(
        date, enable24Hours() ? QString("MMM dd, yyyy HH:mm:ss") : QString("MMM dd, yyyy hh:mm:ss AP"));
}
