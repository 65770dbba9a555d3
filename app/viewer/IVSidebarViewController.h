#pragma once

#include "IVImage.h"
#include "KXViewController.h"

#include <functional>
#include <vector>

class CanvasTools;
class IVAdjustementsSidebarViewController;
class IVTabView;

// The inspector beside the pictures of a window: a tab for each panel that tells or changes something about
// the selected images. Its own tabs stay; others come and go with the picture or the source. The tab that the
// user clicked last is shown whenever it is there.
class IVSidebarViewController : public KXViewController {
    Q_OBJECT
public:
    struct Panel {
        QString identifier;
        QString icon;
        QString toolTip;
        QWidget *view;
        // All selected images, and the one that the window shows. Called while the panel is in sight, and
        // without images at any time and when its tab goes. May be empty.
        std::function<void(const ImageList &images, const std::shared_ptr<IVImage> &masterImage)> show = {};
    };

    // The prefix is that of the window's settings, and the tools are the window's too.
    IVSidebarViewController(const QString &prefix, CanvasTools &tools, QWidget *parent = nullptr);

    // Does nothing while the tab is there. The inspector owns the view, also after the tab has gone, so the
    // same view can come again.
    void attachTab(const Panel &panel);
    void detachTab(const QString &identifier);
    // Shows a tab without making it the user's choice.
    void selectTab(const QString &identifier);
    QString selectedTab() const;

    // Where others have taken the place of images that are gone, nobody has chosen them.
    void selectionDidChange(
        const ImageList &images, const std::shared_ptr<IVImage> &masterImage, bool isChosen);
    // To be told by the window when the inspector has come into sight.
    void updateSidebarSelection();

    CanvasTools &tools() const { return m_tools; }
    const std::shared_ptr<IVImage> &masterImage() const { return m_masterImage; }
    bool isOneOfSeveral() const { return m_images.size() > 1; } // the master image
    bool isChosen() const { return m_isChosen; }

Q_SIGNALS:
    void selectionChanged();

private:
    void attachAdjustments(const QString &prefix);
    void showEvent(QShowEvent *event) override;
    void chooseTab(const QString &identifier);

    CanvasTools &m_tools;
    const QString m_choiceKey;
    QStringList m_choices; // the latest first: an earlier one stands in for a tab that has gone
    std::vector<Panel> m_panels;
    IVTabView *const m_tabView;
    IVAdjustementsSidebarViewController *m_adjustments = nullptr;
    ImageList m_images;
    std::shared_ptr<IVImage> m_masterImage;
    bool m_isChosen = true;
};
