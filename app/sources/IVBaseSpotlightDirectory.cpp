#include "IVBaseSpotlightDirectory.h"

#include "IVSpotlightController.h"
#include "LiveSearch.h"
#include "icon.h"
#include "smartFolderOptions.h"

IVBaseSpotlightDirectory::IVBaseSpotlightDirectory(IVDirectoryRoot &root)
    : IVListDirectory(root)
{
}

IVBaseSpotlightDirectory::~IVBaseSpotlightDirectory() = default;

void IVBaseSpotlightDirectory::setInfoDict(const QVariantMap &info)
{
    if (std::exchange(m_info, info).value("RawQueryDict") != info["RawQueryDict"])
        refresh();
}

QIcon IVBaseSpotlightDirectory::icon() const
{
    return ::icon("folder_smart");
}

void IVBaseSpotlightDirectory::refresh()
{
    if (isScanned())
        scanBegan();
}

void IVBaseSpotlightDirectory::scanBegan()
{
    m_search.reset();
    if (m_isLost) {
        setFiles({}, false);
        return setState(State::Gone);
    }
    setState(State::Reading);
    auto query = SearchQuery::parse(smartFolderOptions::queryOf(m_info));
    if (!query)
        return setFiles({});
    m_search = std::make_unique<LiveSearch>(root(), std::move(*query),
        SearchScope(smartFolderOptions::scopesOf(m_info)), IVSpotlightController::shared().indexFile());
    connect(m_search.get(), &LiveSearch::found, this, [this](const SearchNews &news) {
        setFiles(news.hits, news.isComplete);
        if (!news.changed.empty())
            refreshPaths(news.changed);
    });
}

void IVBaseSpotlightDirectory::scanEnded()
{
    m_search.reset();
    IVListDirectory::scanEnded();
}

void IVBaseSpotlightDirectory::lose()
{
    m_isLost = true;
    refresh();
}
