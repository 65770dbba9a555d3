/*
 * Keeps an ordered list of smart folders and groups whose names differ, and points each entry back
 * to its list through m_list. load() replaces the list by stored definitions without saving;
 * changes by the user go through insert() or remove(), which call entriesChanged() and then
 * save(). Callers of insert() settle on a free name first, since it doesn't check. Taking an entry
 * out and bringing it back keeps the same object, so whoever holds it can go on using it.
 */
#include "SmartFolderList.h"

#include "CommandMenu.h"
#include "IVDirectoryRoot.h"
#include "IVSpotlightGroup.h"
#include "isInside.h"
#include "smartFolderOptions.h"
#include "text.h"

#include <algorithm>

SmartFolderList::SmartFolderList(IVDirectoryRoot &root)
    : m_directoryRoot(root)
{
}

SmartFolderList::~SmartFolderList()
{
    // Entries are shared and may outlive the list, so they must not keep a pointer to it.
    for (const Entry &entry : std::as_const(m_entries))
        entry->m_list = nullptr;
}

IVDirectory::DirectoryList SmartFolderList::rows() const
{
    return {m_entries.begin(), m_entries.end()};
}

QVariantList SmartFolderList::definitions() const
{
    QVariantList definitions;
    for (const Entry &entry : m_entries)
        definitions << entry->infoDict();
    return definitions;
}

SmartFolderList::Entry SmartFolderList::entryNamed(const QString &name) const
{
    const auto found = std::ranges::find(m_entries, name, &IVSpotlightDirectory::name);
    return found == m_entries.end() ? nullptr : *found;
}

QString SmartFolderList::plainName(QString name)
{
    constexpr int longest = 255; // as of a folder
    // A slash would split the path: "a/b" becomes "a:b". One normal form makes names that look
    // alike compare as equal.
    name = name.left(longest).replace('/', ':').remove(QChar(0)).normalized(QString::NormalizationForm_C);
    return name.isEmpty() || name == "." || name == ".." ? text("No name") : name;
}

QString SmartFolderList::freeName(const QString &name) const
{
    // Tries "Trip", then "Trip 1" up to "Trip 99". The empty result tells callers to give up.
    for (int number = 0; number <= 99; ++number) {
        if (const QString free = number ? name + ' ' + QString::number(number) : name; !entryNamed(free))
            return free;
    }
    return {};
}

SmartFolderList::Entry SmartFolderList::make(const QVariantMap &definition)
{
    // Groups exist only outside of files; in a file, a definition of type 1 makes a plain smart
    // folder.
    if (definition["type"].toInt() == 1 && !isInFile())
        return std::make_shared<IVSpotlightGroup>(m_directoryRoot);
    return std::make_shared<IVSpotlightDirectory>(m_directoryRoot);
}

void SmartFolderList::load(const QVariantList &definitions)
{
    // The list starts empty, so that freeName() compares only with entries already loaded. Of two
    // stored "Trip", the second becomes "Trip 1", and takes over the earlier object of that name
    // if there is one.
    QList<Entry> before = std::exchange(m_entries, {});
    for (const QVariant &stored : definitions) {
        QVariantMap definition = stored.toMap();
        const QString name = freeName(plainName(definition.value("name").toString()));
        if (name.isEmpty())
            continue;
        definition["name"] = name;
        const auto known = std::ranges::find(before, name, &IVSpotlightDirectory::name);
        const Entry entry = known == before.end() ? make(definition) : before.takeAt(known - before.begin());
        entry->m_list = this;
        entry->setInfoDict(definition);
        m_entries << entry;
    }
    entriesChanged();
    // Only what no definition claimed is left here. It is told last, when the list is already in
    // its new state.
    for (const Entry &entry : std::as_const(before))
        entry->wasRemoved();
}

void SmartFolderList::insert(const Entry &entry, int index)
{
    entry->m_list = this;
    // Anything out of range, such as -1, means the end.
    m_entries.insert(index < 0 || index > m_entries.size() ? m_entries.size() : index, entry);
    entriesChanged();
    save();
}

SmartFolderList::Entry SmartFolderList::add(QVariantMap definition, int index)
{
    const QString name = freeName(definition.value("name").toString());
    if (name.isEmpty())
        return nullptr;
    definition["name"] = name;
    const Entry entry = make(definition);
    entry->setInfoDict(definition);
    insert(entry, index);
    return entry;
}

bool SmartFolderList::canTake(const IVSpotlightDirectory &entry) const
{
    return entry.isMoveAllowed() && !isInside(listPath(), entry.path());
}

void SmartFolderList::moveHere(const Entry &entry, int index)
{
    if (!entry || !canTake(*entry))
        return;
    SmartFolderList &from = *entry->m_list;
    // Within its own list the entry would find its own name taken and get a number for nothing.
    const QString name = &from == this ? entry->name() : freeName(entry->name());
    if (name.isEmpty())
        return;
    // Kept for tellRenamed(), as the path changes with the list and the name.
    const std::filesystem::path path = entry->path();
    const qsizetype place = from.m_entries.indexOf(entry);
    from.m_entries.removeAt(place);
    if (&from != this)
        from.entriesChanged();
    entry->m_info["name"] = name;
    // The index was counted with the entry still in place. Moving A in A, B, C to index 2 must
    // insert at 1 once A is out, which gives B, A, C.
    insert(entry, &from == this && place < index ? index - 1 : index);
    entry->tellRenamed(path);
}

void SmartFolderList::remove(const Entry &entry)
{
    m_entries.removeOne(entry);
    entriesChanged();
    save();
    entry->wasRemoved();
}

void SmartFolderList::bringBack(const Entry &removed, int index)
{
    // Another entry may have taken the name in the meantime.
    const QString name = freeName(removed->name());
    if (name.isEmpty())
        return;
    removed->m_info["name"] = name;
    insert(removed, index);
    adopt(removed);
}

void SmartFolderList::adopt(const Entry &removed)
{
    removed->m_list = this;
    removed->find();
    // A group is a list itself; its entries are tied to it again and searched for in turn, at any
    // depth.
    if (auto *group = dynamic_cast<SmartFolderList *>(removed.get()))
        std::ranges::for_each(group->m_entries, [group](const Entry &entry) { group->adopt(entry); });
}

SmartFolderList::Entry SmartFolderList::movedRow(const IVDirectory::Paths &rows) const
{
    // Of several rows only the last counts. A row that is no smart folder gives null.
    const auto entry = std::dynamic_pointer_cast<IVSpotlightDirectory>(
        rows.empty() ? nullptr : m_directoryRoot.sourceAtPath(rows.back()));
    return entry && canTake(*entry) ? entry : nullptr;
}

void SmartFolderList::create(QVariantMap definition, const SidebarRequest &request)
{
    definition["name"] = text("Smart folder");
    if (const Entry entry = add(definition); entry && request.edit)
        request.edit(entry);
}

void SmartFolderList::newSmartFolder(const SidebarRequest &request)
{
    const auto selected = request.selected.value(0);
    if (!selected || !selected->isOnDisk())
        return create({}, request);
    create(smartFolderOptions::withQuery({{"scopeOp", smartFolderOptions::folderScope},
               {"folders", QVariantList{QString::fromStdString(selected->path())}}}),
        request);
}

void SmartFolderList::addCreatingEntries(CommandMenu &menu, const SidebarRequest &request)
{
    // The actions run later, so they hold a copy of the request, but only a pointer to this list,
    // which must still exist then.
    menu.addAction(text("New Smart Folder"), [=, this] { newSmartFolder(request); });
    menu.addAction(text("New Group"), [=, this] { create({{"type", "1"}}, request); });
}
