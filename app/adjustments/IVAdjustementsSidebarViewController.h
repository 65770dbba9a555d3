#pragma once

#include "HistogramCounter.h"
#include "KXViewController.h"
#include "PickedColor.h"

#include <memory>

class CanvasTools;
class IVFilterBlockView;
class QAbstractSpinBox;
class QLabel;
class QPushButton;

// The panel that adjusts one image: its histogram, and below it a block for each kind of adjustment.
class IVAdjustementsSidebarViewController : public KXViewController {
    Q_OBJECT

public:
    // Which blocks are folded is kept under the prefix. The tools are those of the window that shows the
    // image.
    IVAdjustementsSidebarViewController(const QString &prefix, CanvasTools &tools, QWidget *parent = nullptr);

    // The image may be none. To be told again when the panel comes into sight: till then it counts nothing.
    // Where it is one of several that are selected, the panel says which. Where nobody has chosen it, digits
    // that are being typed aren't meant for it.
    void selectionDidChange(
        const std::shared_ptr<IVImage> &masterImage, bool isOneOfSeveral = false, bool isChosen = true);

private:
    bool eventFilter(QObject *field, QEvent *event) override;
    void makeBlocks(const QString &prefix);
    void layOut();
    void alignTitles();
    void observeImages();
    void observeTools();
    void showName();
    QAbstractSpinBox *storeTypedNumber() const;
    void updateSelectedImages();
    void reflectTools();

    void pickFor(IVFilterBlockView *block, bool isWanted);
    void currentPixelColor(const PickedColor &color);
    void selectedPixelColor(const PickedColor &color);

    CanvasTools &m_tools;
    QLabel *const m_notice;
    std::shared_ptr<IVImage> m_image;
    QList<IVFilterBlockView *> m_blocks; // from the top
    IVFilterBlockView *m_picking = nullptr; // the last one that asked for a colour
    QPushButton *m_revertButton = nullptr;
    QPushButton *m_originalButton = nullptr;
    HistogramCounter m_counter;
};
