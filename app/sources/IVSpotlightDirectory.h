#pragma once

#include "IVBaseSpotlightDirectory.h"

class SmartFolderList;

// A smart folder that the user defines: an entry of a SmartFolderList.
class IVSpotlightDirectory : public IVBaseSpotlightDirectory {
public:
    explicit IVSpotlightDirectory(IVDirectoryRoot &root);

    std::filesystem::path path() const override;
    QString name() const override { return m_info["name"].toString(); }
    bool isInFolder() const override;
    bool isMoveAllowed() const override { return m_list && !isInFolder(); }
    bool isMoveToTrashAllowed() const override { return m_list; }

    // Makes the query that the options mean, and saves. The name stays.
    void setInfoDictFromOptions(QVariantMap options);
    // Tells the user when the name is taken.
    void rename(const QString &name) override;
    void duplicate();
    // Deletes the definition. No file goes anywhere.
    void moveToTrash();

    void fillMenu(CommandMenu &menu, const SidebarRequest &request) override;
    QIcon infoIcon() const override;
    QWidget *showInfo(QWidget &window, const QPoint &point) override;

protected:
    SmartFolderList *list() const { return m_list; } // none once it was removed

private:
    friend class SmartFolderList;

    std::shared_ptr<IVSpotlightDirectory> self();
    // Both for the rows below as well.
    void tellRenamed(const std::filesystem::path &from);
    void wasRemoved();

    SmartFolderList *m_list = nullptr;
};
