#include "IVSidebarViewController.h"

#include "GeneralPrefs.h"
#include "IVAdjustementsSidebarViewController.h"
#include "IVMetadataSidebarViewController.h"
#include "IVTabView.h"
#include "icon.h"
#include "text.h"

#include <QVBoxLayout>

#include <algorithm>

IVSidebarViewController::IVSidebarViewController(const QString &prefix, CanvasTools &tools, QWidget *parent)
    : KXViewController(parent)
    , m_tools(tools)
    , m_choiceKey(prefix + ".selected")
    , m_choices{GeneralPrefs::sharedPrefs().sidebarBlockText(m_choiceKey), "Metadata"}
    , m_tabView(new IVTabView)
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(m_tabView);

    auto *metadata = new IVMetadataSidebarViewController(prefix);
    attachTab({"Metadata", "sb_info", text("Info"), metadata,
        [=, this](const ImageList &images, const std::shared_ptr<IVImage> &masterImage) {
            metadata->selectionDidChange(images, masterImage, m_isChosen);
        }});
    attachAdjustments(prefix);

    connect(m_tabView, &IVTabView::tabSelected, this, &IVSidebarViewController::updateSidebarSelection);
    connect(m_tabView, &IVTabView::tabClicked, this, &IVSidebarViewController::chooseTab);
}

// The panel has some hundred widgets, which are made when it first comes into sight.
void IVSidebarViewController::attachAdjustments(const QString &prefix)
{
    auto *page = new QWidget;
    (new QVBoxLayout(page))->setContentsMargins({});
    const auto show = [=, this](const ImageList &images, const std::shared_ptr<IVImage> &masterImage) {
        if (!m_adjustments && isShown(page)) {
            m_adjustments = new IVAdjustementsSidebarViewController(prefix, m_tools);
            page->layout()->addWidget(m_adjustments);
            m_adjustments->show();
        }
        if (m_adjustments)
            m_adjustments->selectionDidChange(masterImage, images.size() > 1, m_isChosen);
    };
    attachTab({"Adjustements", "sb_adjustments", text("Adjustments"), page, show});
}

void IVSidebarViewController::showEvent(QShowEvent *event)
{
    KXViewController::showEvent(event);
    updateSidebarSelection();
}

void IVSidebarViewController::attachTab(const Panel &panel)
{
    if (m_tabView->identifiers().contains(panel.identifier))
        return;
    m_panels.push_back(panel);
    m_tabView->addTab(panel.identifier, icon(panel.icon), panel.toolTip, panel.view);
    if (panel.identifier == m_choices.first())
        selectTab(panel.identifier);
}

void IVSidebarViewController::detachTab(const QString &identifier)
{
    const auto found = std::ranges::find(m_panels, identifier, &Panel::identifier);
    if (found == m_panels.end())
        return;
    const Panel panel = *found;
    m_panels.erase(found);
    if (selectedTab() == identifier) {
        for (const QString &choice : std::as_const(m_choices)) {
            if (choice != identifier && m_tabView->selectTab(choice))
                break;
        }
    }
    m_tabView->removeTab(identifier)->setParent(this);
    panel.view->hide();
    if (panel.show)
        panel.show({}, nullptr);
}

void IVSidebarViewController::selectTab(const QString &identifier)
{
    m_tabView->selectTab(identifier);
}

QString IVSidebarViewController::selectedTab() const
{
    return m_tabView->selectedTab();
}

void IVSidebarViewController::chooseTab(const QString &identifier)
{
    m_choices.removeAll(identifier);
    m_choices.prepend(identifier);
    GeneralPrefs::sharedPrefs().setSidebarBlockText(m_choiceKey, identifier);
}

void IVSidebarViewController::selectionDidChange(
    const ImageList &images, const std::shared_ptr<IVImage> &masterImage, bool isChosen)
{
    m_images = images;
    m_masterImage = masterImage;
    m_isChosen = isChosen;
    updateSidebarSelection();
    Q_EMIT selectionChanged();
}

void IVSidebarViewController::updateSidebarSelection()
{
    for (const Panel &panel : m_panels) {
        if (panel.show && (m_images.isEmpty() || isShown(panel.view)))
            panel.show(m_images, m_masterImage);
    }
}
