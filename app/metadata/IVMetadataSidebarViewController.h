#pragma once

#include "ExifDelegate.h"
#include "KXViewController.h"

#include <QBasicTimer>

class ExifTableView;
class IVSidebarView;
class KXViewContainer;
class QLabel;

// The panel that shows what the selected images say of themselves, and changes it.
class IVMetadataSidebarViewController : public KXViewController {
    Q_OBJECT

public:
    // Which blocks are folded is kept under the prefix.
    explicit IVMetadataSidebarViewController(const QString &prefix, QWidget *parent = nullptr);
    ~IVMetadataSidebarViewController() override;

    // The image that lends its values is the master image. It may be none. Where nobody has chosen it, what
    // is being typed isn't meant for it.
    void selectionDidChange(
        const ImageList &images, const std::shared_ptr<IVImage> &masterImage, bool isChosen = true);

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void timerEvent(QTimerEvent *event) override;
    bool isIdle(const QWidget &field) const;
    void showBlocks();
    void addBlock();
    void showNotice();
    void finishEditing();

    const QString m_prefix;
    ExifDelegate m_delegate;
    QBasicTimer m_keeper;
    QLabel *const m_notice;
    KXViewContainer *const m_container;
    IVSidebarView *const m_blocks;
    QList<ExifTableView *> m_tables; // one a block
};
