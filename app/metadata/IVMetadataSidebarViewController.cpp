#include "IVMetadataSidebarViewController.h"

#include "ExifTableView.h"
#include "IVBlockView.h"
#include "IVSidebarView.h"
#include "KXViewContainer.h"
#include "text.h"
#include "theme.h"

#include <QLabel>
#include <QLocale>
#include <QVBoxLayout>

IVMetadataSidebarViewController::IVMetadataSidebarViewController(const QString &prefix, QWidget *parent)
    : KXViewController(parent)
    , m_prefix(prefix)
    , m_notice(new QLabel)
    , m_blocks(new IVSidebarView)
{
    m_notice->setTextFormat(Qt::PlainText);
    m_notice->setWordWrap(true);
    m_notice->setMargin(look::spacing);
    m_notice->setFont(smallFont());
    m_notice->hide();

    auto *container = new KXViewContainer;
    container->setDocumentView(m_blocks);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_notice);
    column->addWidget(container);

    connect(
        &m_delegate, &ExifDelegate::imagesWillChange, this, &IVMetadataSidebarViewController::finishEditing);
    connect(&m_delegate, &ExifDelegate::blocksChanged, this, &IVMetadataSidebarViewController::showBlocks);
    showBlocks();
}

// A window that closes takes no words with it.
IVMetadataSidebarViewController::~IVMetadataSidebarViewController()
{
    finishEditing();
}

void IVMetadataSidebarViewController::selectionDidChange(
    const ImageList &images, const std::shared_ptr<IVImage> &masterImage)
{
    m_delegate.selectionDidChange(images, masterImage);
}

void IVMetadataSidebarViewController::showBlocks()
{
    const std::vector<TagBlock> &blocks = m_delegate.blocks();
    while (m_tables.size() < qsizetype(blocks.size()))
        addBlock();
    while (m_tables.size() > qsizetype(blocks.size())) {
        m_tables.removeLast();
        m_blocks->removeBlockView(m_blocks->blockList().last());
    }
    for (qsizetype i = 0; i < m_tables.size(); ++i) {
        IVBlockView *block = m_blocks->blockList()[i];
        if (block->title() != blocks[i].title)
            block->setTitle(blocks[i].title, m_prefix);
        m_tables[i]->setItems(blocks[i].items);
    }
    showNotice();
}

void IVMetadataSidebarViewController::addBlock()
{
    auto *table = new ExifTableView;
    m_tables.append(table);
    m_blocks->addBlockView(new IVBlockView(table));
    connect(table, &ExifTableView::edited, &m_delegate, &ExifDelegate::edit);
    connect(table, &ExifTableView::titleWidthDragged, this, [this](int width) {
        for (ExifTableView *table : m_tables)
            table->setTitleWidth(width);
    });
}

void IVMetadataSidebarViewController::showNotice()
{
    QStringList lines;
    if (const ImageList images = m_delegate.editedImages(); images.size() > 1 && areOnDisk(images))
        lines.append(text("Changes go to all %1 selected images.", {QLocale().toString(images.size())}));
    if (const QString reason = m_delegate.reasonForUnsaved(); !reason.isEmpty())
        lines.append(text("These changes are not in the file yet: %1", {reason}));
    m_notice->setText(lines.join('\n'));
    m_notice->setVisible(!lines.isEmpty());
}

void IVMetadataSidebarViewController::finishEditing()
{
    for (ExifTableView *table : m_tables)
        table->finishEditing();
}
