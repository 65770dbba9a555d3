#pragma once

#include "IVListDirectory.h"

#include <set>

class LiveSearch;
struct SearchNews;

// A directory whose images are the hits of the query in its definition. It searches only while it is shown.
class IVBaseSpotlightDirectory : public IVListDirectory {
public:
    ~IVBaseSpotlightDirectory() override;

    virtual QVariantMap infoDict() const { return m_info; }
    // Searches anew if the query or the scopes are others.
    virtual void setInfoDict(const QVariantMap &info);

    QIcon icon() const override;
    bool isLeaf() const override { return true; }
    bool isRenameAllowed() const override { return true; }
    void refresh() override;

protected:
    explicit IVBaseSpotlightDirectory(IVDirectoryRoot &root);

    void scanBegan() override;
    void scanEnded() override;
    // Its definition was deleted. Windows may still show it, or go back to it.
    void lose();
    void find(); // and brought back

    QVariantMap m_info;

private:
    void take(const SearchNews &news);
    void keepRenamed(const std::filesystem::path &from, const std::filesystem::path &to);
    void letGo() override;

    std::unique_ptr<LiveSearch> m_search;
    bool m_isNewSearch = false;
    std::set<std::string> m_kept; // listed files that match no longer
    bool m_isLost = false;
};
