#pragma once

#include <QWidget>

class IVBlockView;
class QVBoxLayout;

// Blocks one below the other.
class IVSidebarView : public QWidget {
    Q_OBJECT

public:
    explicit IVSidebarView(QWidget *parent = nullptr);

    void addBlockView(IVBlockView *block);
    void removeBlockView(IVBlockView *block);
    const QList<IVBlockView *> &blockList() const { return m_blocks; }

    void reloadData();

private:
    QVBoxLayout *m_column;
    QList<IVBlockView *> m_blocks;
};
