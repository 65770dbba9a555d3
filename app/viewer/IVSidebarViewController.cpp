#include "IVSidebarViewController.h"

#include "GeneralPrefs.h"
#include "IVTabView.h"
#include "icon.h"

#include <QVBoxLayout>

IVSidebarViewController::IVSidebarViewController(const QString &prefix, QWidget *parent)
    : KXViewController(parent)
    , m_tabView(new IVTabView)
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(m_tabView);
    for (const PanelKind &kind : panels) {
        m_panels.push_back(kind.make(prefix));
        m_tabView->addTab(kind.identifier, icon(kind.icon), kind.toolTip, m_panels.back().view);
    }
    const QString selectedTab = prefix + ".selected";
    m_tabView->selectTab(GeneralPrefs::sharedPrefs().sidebarBlockText(selectedTab));
    connect(m_tabView, &IVTabView::tabSelected, this, [this, selectedTab](const QString &identifier) {
        GeneralPrefs::sharedPrefs().setSidebarBlockText(selectedTab, identifier);
        updateSidebarSelection();
    });
}

void IVSidebarViewController::selectionDidChange(
    const ImageList &images, const std::shared_ptr<IVImage> &masterImage)
{
    m_images = images;
    m_masterImage = masterImage;
    if (!images.isEmpty()) {
        updateSidebarSelection();
        return;
    }
    for (const Panel &panel : m_panels)
        panel.show(images, masterImage);
}

void IVSidebarViewController::updateSidebarSelection()
{
    for (const Panel &panel : m_panels) {
        if (isShown(panel.view))
            panel.show(m_images, m_masterImage);
    }
}
