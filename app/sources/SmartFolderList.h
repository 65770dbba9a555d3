#pragma once

#include "IVDirectory.h"

class IVSpotlightDirectory;

// What holds smart folders and groups in the user's order: the heading, a group, a ".VoskSearches" file.
// Names are plain parts of paths, and differ within a list.
class SmartFolderList {
public:
    using Entry = std::shared_ptr<IVSpotlightDirectory>;

    virtual ~SmartFolderList();

    virtual std::filesystem::path listPath() const = 0;
    virtual bool isInFile() const { return false; }
    // Writes all the definitions that are stored with these.
    virtual void save() = 0;

    const QList<Entry> &entries() const { return m_entries; }
    IVDirectory::DirectoryList rows() const;
    QVariantList definitions() const;
    Entry entryNamed(const QString &name) const;

    // These are saved. They do nothing when no name is free. An index of -1 means the end.
    Entry add(QVariantMap definition, int index = -1);
    void moveHere(const Entry &entry, int index);
    void remove(const Entry &entry);
    void bringBack(const Entry &removed, int index);
    // Not a group that holds this list.
    bool canTake(const IVSpotlightDirectory &entry) const;

    // The name of a definition, as a part of a path.
    static QString plainName(QString name);
    // "New Smart Folder": it searches the selected folder, if there is one.
    void newSmartFolder(const SidebarRequest &request);

protected:
    explicit SmartFolderList(IVDirectoryRoot &root);

    virtual void entriesChanged() = 0;
    // Entries of the same name stay the same objects.
    void load(const QVariantList &definitions);
    void addCreatingEntries(CommandMenu &menu, const SidebarRequest &request);
    // Of dragged rows, the one that a drop would move here.
    Entry movedRow(const IVDirectory::Paths &rows) const;

private:
    QString freeName(const QString &name) const; // empty when there is none
    Entry make(const QVariantMap &definition);
    void create(QVariantMap definition, const SidebarRequest &request);
    void insert(const Entry &entry, int index);
    void adopt(const Entry &removed); // with all that it holds

    IVDirectoryRoot &m_directoryRoot;
    QList<Entry> m_entries;
};
