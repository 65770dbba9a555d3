#include "CollectionIconThumbnailView.h"

#include "BrowserPrefs.h"
#include "DisplayPrefs.h"
#include "FontsAndColorsPrefs.h"
#include "ImageTableModel.h"
#include "ListColumns.h"

#include <algorithm>
#include <utility>

#include <QAbstractItemDelegate>
#include <QContextMenuEvent>
#include <QScopedValueRollback>

class CollectionIconThumbnailView::Slide : public QAbstractItemDelegate {
public:
    explicit Slide(CollectionIconThumbnailView &view)
        : QAbstractItemDelegate(&view)
        , m_view(view)
    {
    }

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        m_view.drawSlide(*painter, option.rect, index.row());
    }

    QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &) const override
    {
        return m_view.m_cellSize;
    }

private:
    CollectionIconThumbnailView &m_view;
};

CollectionIconThumbnailView::CollectionIconThumbnailView(QWidget *parent)
    : QListView(parent)
    , ThumbnailView(this)
    , m_model(new ImageTableModel(this))
{
    setModel(m_model);
    setItemDelegate(new Slide(*this));
    setViewMode(IconMode);
    setMovement(Static);
    setResizeMode(Adjust);
    setUniformItemSizes(true);
    setSpacing(2);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(NoEditTriggers);
    setFrameShape(NoFrame);
    connect(this, &QListView::activated, this, [this] { open(); });
    connect(&m_thumbnails, &ShownThumbnails::changed, m_model, &ImageTableModel::updateImage);
    connect(m_model, &ImageTableModel::dataChanged, viewport(), qOverload<>(&QWidget::update));

    const BrowserPrefs &browser = BrowserPrefs::sharedPrefs();
    const FontsAndColorsPrefs &theme = FontsAndColorsPrefs::sharedPrefs();
    const SettingBase *const settings[] = {&browser.showFileExtension, &browser.showingMetadata,
        &browser.hideThumbnailNames, &browser.hideThumbnailKeywords, &theme.thumbnailBgColor,
        &theme.thumbnailBgPattern, &theme.drawsThumbnailBorder, &theme.drawsThumbnailShadow,
        &theme.thumbnailTransparentColor, &theme.drawsCheckerboard,
        &DisplayPrefs::sharedPrefs().renderAlphaChannel};
    for (const SettingBase *setting : settings)
        connect(setting, &SettingBase::changed, this, [this] { themeChanged(); });
    connect(&theme.listviewFont, &FontSetting::changed, this, [this] { themeChanged(); });
    themeChanged();
    setThumbnailSize(browser.thumbnailSize());
}

void CollectionIconThumbnailView::themeChanged()
{
    QPalette colors;
    colors.setBrush(QPalette::Base, ThumbnailCell::background());
    setPalette(colors);
    m_cell.setTheme();
    m_cell.setOptions(m_cell.options() & ~(ThumbnailCell::Date | ThumbnailCell::Tags));
    m_wanted.clear();
    viewport()->update();
}

void CollectionIconThumbnailView::setThumbnailSize(double size)
{
    const int side = 60 + int(3 * std::clamp(size, 0.0, 100.0));
    setCellSize({side, side});
}

void CollectionIconThumbnailView::setCellSize(QSize size)
{
    m_cellSize = size;
    m_wanted.clear();
    doItemsLayout();
}

void CollectionIconThumbnailView::scrollImageToVisible(const std::shared_ptr<IVImage> &image)
{
    if (objectsController())
        scrollTo(m_model->index(objectsController()->indexOfImage(image), 0));
}

void CollectionIconThumbnailView::imagesChanged()
{
    m_model->setObjectsController(objectsController());
    selectionChanged();
}

void CollectionIconThumbnailView::selectionChanged()
{
    viewport()->update();
    if (m_isFollowing || !objectsController())
        return;
    const QScopedValueRollback following(m_isFollowing, true);
    QItemSelection rows;
    for (const int row : objectsController()->selectedIndexes())
        rows.select(m_model->index(row, 0), m_model->index(row, 0));
    selectionModel()->select(rows, QItemSelectionModel::ClearAndSelect);
}

void CollectionIconThumbnailView::selectionChanged(
    const QItemSelection &selected, const QItemSelection &deselected)
{
    QListView::selectionChanged(selected, deselected);
    if (m_isFollowing || !objectsController())
        return;
    const QScopedValueRollback following(m_isFollowing, true);
    ImageList images;
    for (const QModelIndex &index : selectedIndexes())
        images.append(m_model->imageAt(index.row()));
    objectsController()->selectImages(images);
}

// Whatever brings other slides into sight ends here.
void CollectionIconThumbnailView::paintEvent(QPaintEvent *event)
{
    const auto frameOf = [this](int row) { return visualRect(m_model->index(row, 0)); };
    int first = 0;
    for (int end = m_model->rowCount(); first < end;) {
        if (const int middle = (first + end) / 2; frameOf(middle).bottom() < 0)
            first = middle + 1;
        else
            end = middle;
    }
    ImageList visible;
    for (int row = first; row < m_model->rowCount() && frameOf(row).top() < viewport()->height(); ++row)
        visible.append(m_model->imageAt(row));
    if (std::exchange(m_wanted, visible) != visible) {
        m_thumbnails.setWanted(visible, {}, m_cell.imageSpace({{}, m_cellSize}).size() * devicePixelRatioF());
        m_model->setVisibleImages(visible);
    }
    QListView::paintEvent(event);
}

void CollectionIconThumbnailView::drawSlide(QPainter &painter, const QRect &frame, int row)
{
    using Selection = ThumbnailCell::Selection;
    const auto image = m_model->imageAt(row);
    if (!image)
        return;
    ThumbnailCell::Content content;
    content.size = m_thumbnails.sizeOf(image);
    content.picture =
        m_thumbnails.pixmap(image, m_cell.imageFrame(frame, content.size).size() * devicePixelRatioF());
    if (objectsController()->isImageSelected(image))
        content.selection =
            image == objectsController()->selectedImage() ? Selection::Primary : Selection::Other;
    content.hasFailed = m_thumbnails.hasFailed(image);
    content.spinner = m_thumbnails.spinner(image);
    content.kind = image->kind();
    content.name = ThumbnailCell::displayName(image->name());
    // The model has a rating once a worker has read the edits.
    if (m_model->index(row, ListColumn::Rating).data(Qt::EditRole).isValid())
        content.edits = image->knownEdits();
    m_cell.draw(painter, frame, content);
}

void CollectionIconThumbnailView::contextMenuEvent(QContextMenuEvent *event)
{
    showMenu(event->globalPos());
}
