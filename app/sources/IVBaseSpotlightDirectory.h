#pragma once

#include "IVListDirectory.h"

class LiveSearch;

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

    QVariantMap m_info;

private:
    std::unique_ptr<LiveSearch> m_search;
    bool m_isLost = false;
};
