#include "IVPrintAccessoryViewController.h"

#include "IVSLGroup.h"
#include "IVSimpleLayout.h"
#include "PrintPreview.h"
#include "ScreenColors.h"
#include "dialogButtons.h"
#include "icon.h"
#include "text.h"

#include <algorithm>
#include <utility>

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QSpinBox>
#include <QToolButton>

namespace {

// Any other is chosen with the printer.
constexpr QPageSize::PageSizeId usualPapers[] = {
    QPageSize::A3, QPageSize::A4, QPageSize::A5, QPageSize::A6, QPageSize::Letter, QPageSize::Legal};

void fillPaperMenu(QComboBox &menu, const QPageSize &chosen)
{
    menu.addItem(chosen.name(), QVariant::fromValue(chosen));
    for (const QPageSize paper : usualPapers) {
        if (!paper.isEquivalentTo(chosen))
            menu.addItem(paper.name(), QVariant::fromValue(paper));
    }
}

} // namespace

IVPrintAccessoryViewController::IVPrintAccessoryViewController(
    PrintView view, const QPageLayout &paper, QWidget *window)
    : QDialog(window)
    , m_view(std::move(view))
    , m_paper(paper)
    , m_paperSize(new QComboBox)
    , m_orientation(new QComboBox)
    , m_imagesPerPage(new QSpinBox)
    , m_sameImagePerPage(new QCheckBox(text("Same image per page")))
    , m_autoOrientation(new QCheckBox(text("Auto orientation")))
    , m_preview(new PrintPreview)
    , m_previous(new QToolButton)
    , m_pageNumber(new QLabel)
    , m_next(new QToolButton)
{
    setWindowTitle(text("Print Layout"));
    auto *grid = new QGridLayout(this);
    grid->addWidget(options(), 0, 1, Qt::AlignTop);
    grid->addWidget(dialogButtons(this, text("Print…")), 1, 1);
    grid->addLayout(previewColumn(), 0, 0, 2, 1);
    grid->setColumnStretch(0, 1);
    grid->setRowStretch(0, 1);
    m_imagesPerPage->setFocus();
    m_imagesPerPage->selectAll();
    connect(&ScreenColors::shared(), &ScreenColors::changed, this, [this] { showPage(m_page); });
    showPage(0);
}

QWidget *IVPrintAccessoryViewController::options()
{
    fillPaperMenu(*m_paperSize, m_paper.pageSize());
    m_orientation->addItems({text("Portrait"), text("Landscape")});
    m_orientation->setCurrentIndex(m_paper.orientation());
    m_imagesPerPage->setRange(1, PrintLayout::mostImagesPerPage);
    m_imagesPerPage->setValue(m_view.layout.imagesPerPage);
    m_sameImagePerPage->setChecked(m_view.layout.sameImagePerPage);
    m_autoOrientation->setChecked(m_view.layout.autoOrientation);

    // A picture that has the sheet for itself may lie on its side. Among several that only puzzles, unless
    // the user wants it.
    const auto following = connect(m_imagesPerPage, &QSpinBox::valueChanged, m_autoOrientation,
        [this](int count) { m_autoOrientation->setChecked(count == 1); });
    connect(m_autoOrientation, &QCheckBox::clicked, this, [following] { disconnect(following); });
    const auto take = &IVPrintAccessoryViewController::takeOptions;
    connect(m_imagesPerPage, &QSpinBox::valueChanged, this, take);
    for (QComboBox *menu : {m_paperSize, m_orientation})
        connect(menu, &QComboBox::currentIndexChanged, this, take);
    for (QCheckBox *box : {m_sameImagePerPage, m_autoOrientation})
        connect(box, &QCheckBox::toggled, this, take);
    return new IVSimpleLayout(new IVSLGroup({
        new IVSLControl(text("Paper size:"), m_paperSize),
        new IVSLControl(text("Orientation:"), m_orientation),
        new IVSLControl(text("Images per page") + ':', m_imagesPerPage),
        new IVSLControl(QString(), m_sameImagePerPage),
        new IVSLControl(QString(), m_autoOrientation),
    }));
}

QLayout *IVPrintAccessoryViewController::previewColumn()
{
    m_previous->setIcon(icon("tb_back"));
    m_previous->setToolTip(text("Previous Page"));
    m_next->setIcon(icon("tb_forward"));
    m_next->setToolTip(text("Next Page"));
    connect(m_previous, &QToolButton::clicked, this, [this] { showPage(m_page - 1); });
    connect(m_next, &QToolButton::clicked, this, [this] { showPage(m_page + 1); });

    auto *row = new QHBoxLayout;
    row->addStretch();
    row->addWidget(m_previous);
    row->addWidget(m_pageNumber);
    row->addWidget(m_next);
    row->addStretch();
    auto *column = new QVBoxLayout;
    column->addWidget(m_preview, 1);
    column->addLayout(row);
    return column;
}

void IVPrintAccessoryViewController::takeOptions()
{
    m_paper.setPageSize(m_paperSize->currentData().value<QPageSize>(), m_paper.minimumMargins());
    m_paper.setOrientation(QPageLayout::Orientation(m_orientation->currentIndex()));
    m_view.layout = {
        m_imagesPerPage->value(), m_sameImagePerPage->isChecked(), m_autoOrientation->isChecked()};
    showPage(m_page);
}

void IVPrintAccessoryViewController::showPage(int page)
{
    const int count = m_view.layout.numberOfPages(int(m_view.images.size()));
    m_page = std::clamp(page, 0, count - 1);
    m_previous->setEnabled(m_page > 0);
    m_next->setEnabled(m_page < count - 1);
    m_pageNumber->setText(text("%1 of %2", {QString::number(m_page + 1), QString::number(count)}));
    m_preview->setPage(m_view, m_paper, m_page);
}
