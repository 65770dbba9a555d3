#include "IVBaseSpotlightDirectory.h"

#include "IVDirectoryRoot.h"
#include "IVSpotlightController.h"
#include "LiveSearch.h"
#include "icon.h"
#include "smartFolderOptions.h"

#include <algorithm>
#include <iterator>

IVBaseSpotlightDirectory::IVBaseSpotlightDirectory(IVDirectoryRoot &root)
    : IVListDirectory(root)
{
    connect(&root.imagesInUse(), &ImagesInUse::changed, this, &IVBaseSpotlightDirectory::letGo);
    connect(&FileReferenceNews::shared(), &FileReferenceNews::moved, this,
        [this](const std::filesystem::path &from, const std::filesystem::path &to) {
            keepRenamed(from, to);
            letGo();
        });
}

IVBaseSpotlightDirectory::~IVBaseSpotlightDirectory() = default;

void IVBaseSpotlightDirectory::setInfoDict(const QVariantMap &info)
{
    if (std::exchange(m_info, info).value("RawQueryDict") == info["RawQueryDict"])
        return;
    m_isNewSearch = true;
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
    connect(m_search.get(), &LiveSearch::found, this, &IVBaseSpotlightDirectory::take);
}

// What people have selected or look at stays when an edit takes it out of the hits.
void IVBaseSpotlightDirectory::take(const SearchNews &news)
{
    m_kept.clear();
    if (!std::exchange(m_isNewSearch, false) && files()) {
        const std::set<std::string> inUse = root().imagesInUse().paths();
        std::ranges::copy_if(*files(), std::inserter(m_kept, m_kept.end()),
            [&](const std::string &file) { return inUse.contains(file); });
    }
    for (const std::string &hit : news.hits)
        m_kept.erase(hit);
    std::vector<std::string> files = news.hits;
    files.insert(files.end(), m_kept.begin(), m_kept.end());
    setFiles(std::move(files), news.isComplete);
    QuarvQueue::Names changed = news.changed;
    changed.insert(m_kept.begin(), m_kept.end()); // or others have deleted them
    if (!changed.empty())
        refreshPaths(changed);
}

// A new name may match no longer, either.
void IVBaseSpotlightDirectory::keepRenamed(const std::filesystem::path &from, const std::filesystem::path &to)
{
    if (!files() || from.parent_path() != to.parent_path()
        || !root().imagesInUse().contains(KXFSRef::known(to)))
        return;
    std::vector<std::string> files = *this->files();
    const auto file = std::ranges::find(files, from.native());
    if (file == files.end())
        return;
    *file = to;
    m_kept.insert(to);
    setFiles(std::move(files), isComplete());
}

// The user has gone on, or the file has.
void IVBaseSpotlightDirectory::letGo()
{
    if (m_kept.empty() || !files())
        return;
    const std::set<std::string> inUse = root().imagesInUse().paths();
    const auto isLeft = [&](const std::string &file) {
        return m_kept.contains(file) && !inUse.contains(file);
    };
    std::vector<std::string> files = *this->files();
    if (std::erase_if(files, isLeft))
        setFiles(std::move(files), isComplete());
    std::erase_if(m_kept, isLeft);
}

void IVBaseSpotlightDirectory::scanEnded()
{
    m_search.reset();
    m_kept.clear();
    IVListDirectory::scanEnded();
}

void IVBaseSpotlightDirectory::lose()
{
    m_isLost = true;
    refresh();
}

void IVBaseSpotlightDirectory::find()
{
    m_isLost = false;
    refresh();
}
