#pragma once

#include "IVFileDirectory.h"

// A folder on a disk. IVDirectoryRoot makes them, one a path.
class IVDiskDirectory : public IVFileDirectory {
public:
    IVDiskDirectory(IVDirectoryRoot &root, const KXFSRef &ref);

    std::filesystem::path path() const override { return m_ref.path(); }
    QString name() const override;
    QIcon icon() const override;
    bool isOnDisk() const override { return true; }

    // Neither for a volume nor for the home folder.
    bool isRenameAllowed() const override;
    bool isMoveToTrashAllowed() const override { return isRenameAllowed(); }
    bool isMoveAllowed() const override { return true; }
    bool takesFiles() const override { return true; }

    QList<KXColorTag> colorTags() override;
    void changeColorTag(int label, KXFinderLabel::Operation operation) override;
    void refreshColorTags();
    void refreshPaths(const QuarvQueue::Names &paths) override;

private:
    void listDirectories() override { refresh(); }
    void listingEnded() override;
    bool isWanted() const override;
    void letGo() override;
    void describe(FolderReader::Task &task) override;
    void readingEnded(State state, bool isLast) override;

    const KXFSRef m_ref;
    std::optional<QList<KXColorTag>> m_colorTags; // once somebody has asked
    std::stop_source m_colorTagsQuestion{std::nostopstate};
};
