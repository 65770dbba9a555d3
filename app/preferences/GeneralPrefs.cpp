#include "GeneralPrefs.h"

namespace {

const QString collapsed = "Y";

} // namespace

bool GeneralPrefs::isSidebarBlockCollapsed(const QString &name) const
{
    return sidebarBlockText(name) == collapsed;
}

void GeneralPrefs::setSidebarBlockCollapsed(const QString &name, bool isCollapsed)
{
    setSidebarBlockText(name, isCollapsed ? collapsed : QString());
}

QString GeneralPrefs::sidebarBlockText(const QString &name) const
{
    return m_sidebarBlocks().value(name).toString();
}

void GeneralPrefs::setSidebarBlockText(const QString &name, const QString &text)
{
    QVariantMap blocks = m_sidebarBlocks();
    if (text.isNull())
        blocks.remove(name);
    else
        blocks.insert(name, text);
    m_sidebarBlocks.set(blocks);
}
