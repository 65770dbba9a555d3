#include "IVSpotlightGroup.h"

IVSpotlightGroup::IVSpotlightGroup(IVDirectoryRoot &root)
    : IVSpotlightDirectory(root)
    , SmartFolderList(root)
{
}

QVariantMap IVSpotlightGroup::infoDict() const
{
    return {{"name", name()}, {"type", "1"}, {"dirs", definitions()}};
}

void IVSpotlightGroup::setInfoDict(const QVariantMap &info)
{
    m_info = {{"name", info["name"]}};
    load(info["dirs"].toList());
}

void IVSpotlightGroup::fillMenu(CommandMenu &menu, const SidebarRequest &request)
{
    addCreatingEntries(menu, request);
    IVSpotlightDirectory::fillMenu(menu, request);
}

void IVSpotlightGroup::save()
{
    if (list())
        list()->save();
}
