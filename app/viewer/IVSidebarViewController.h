#pragma once

#include "IVImage.h"
#include "KXViewController.h"

#include <functional>
#include <vector>

class IVTabView;

// The inspector beside the pictures of a window: a tab for each panel that tells or changes something about
// the selected images.
class IVSidebarViewController : public KXViewController {
    Q_OBJECT
public:
    struct Panel {
        QWidget *view;
        // All selected images, and the one that the window shows. Called while the panel is in sight, and
        // without images at any time.
        std::function<void(const ImageList &images, const std::shared_ptr<IVImage> &masterImage)> show;
    };
    struct PanelKind {
        QString identifier;
        QString icon;
        QString toolTip;
        std::function<Panel(const QString &prefix)> make; // the prefix is that of the window's settings
    };
    // The program's panels, in the order of their tabs. Their owner sets them before a window opens.
    inline static std::vector<PanelKind> panels;

    explicit IVSidebarViewController(const QString &prefix, QWidget *parent = nullptr);

    void selectionDidChange(const ImageList &images, const std::shared_ptr<IVImage> &masterImage);
    // To be told by the window when the inspector has come into sight.
    void updateSidebarSelection();

private:
    std::vector<Panel> m_panels;
    IVTabView *const m_tabView;
    ImageList m_images;
    std::shared_ptr<IVImage> m_masterImage;
};
