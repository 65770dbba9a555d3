#include "BrowserThumbnailController.h"

#include "EmptyView.h"
#include "FontsAndColorsPrefs.h"
#include "IVDirectoryRoot.h"
#include "IconThumbnailView.h"
#include "ListThumbnailView.h"
#include "text.h"

#include <QGridLayout>

namespace {

ThumbnailView *makeView(BrowserThumbnailController::Mode mode)
{
    if (mode == BrowserThumbnailController::List)
        return new ListThumbnailView;
    return new IconThumbnailView(
        mode == BrowserThumbnailController::Icons ? IconLayout::Grid : IconLayout::HorizontalStrip);
}

// Nothing while images may still come.
EmptyView::Notice noticeFor(const IVObjectsController &list)
{
    if (list.numberOfVisibleImages() > 0 || list.isBusy())
        return {};
    if (list.directories().isEmpty())
        return {"folder", text("No folder is open"), text("Choose one in the sidebar.")};
    const auto is = [&](FolderState state) {
        return std::ranges::any_of(
            list.directories(), [=](const auto &directory) { return directory->state() == state; });
    };
    const bool hasImages = std::ranges::any_of(
        list.directories(), [](const auto &directory) { return !directory->images().isEmpty(); });
    if (hasImages && list.searchEngine().isFilterEnabled())
        return {"search", text("No images match the search"), text("Try other words or another filter.")};
    if (is(FolderState::Gone))
        return {"warning", text("This folder is no longer there"),
            text("It was moved or deleted, or its disk was taken out.")};
    for (const auto &directory : list.directories()) {
        if (directory->state() == FolderState::Unreadable && !directory->failure().isEmpty())
            return {"warning", text("“%1” can't be read", {directory->name()}), directory->failure()};
    }
    if (is(FolderState::Unreadable))
        return {"lock", text("This folder can't be read"),
            text("You have no permission to see what it holds, or its disk doesn't answer.")};
    if (!list.directories().first()->infoIcon().isNull())
        return {"search", text("No images found"),
            text("The button beside its name in the sidebar changes what it looks for.")};
    if (const auto &first = list.directories().first();
        first->hasDirectoryList() && !first->directories().isEmpty())
        return {"folder_pictures", text("No images in this folder"),
            list.searchEngine().isFilterEnabled()
                ? text("To search its subfolders as well, set “Subfolders” in the preferences.")
                : text("Choose one of its subfolders in the sidebar.")};
    return {"folder_pictures", text("No images in this folder"),
        list.directories().first()->takesFiles() ? text("Choose another folder, or drop images here.")
                                                 : text("Choose another folder.")};
}

} // namespace

BrowserThumbnailController::BrowserThumbnailController(IVObjectsController &images, Prepare prepare)
    : m_images(images)
    , m_prepare(std::move(prepare))
    , m_emptyView(new EmptyView([this] { return textColor(); }, this))
{
    auto *layers = new QGridLayout(this);
    layers->setContentsMargins({});
    layers->addWidget(m_emptyView, 0, 0);

    using Self = BrowserThumbnailController;
    connect(&images, &IVObjectsController::imagesChanged, this, &Self::imagesChanged);
    connect(&images, &IVObjectsController::scanStateChanged, this, &Self::imagesChanged);
    connect(&images, &IVObjectsController::selectionDidChange, this, &Self::selectionDidChange);
}

BrowserThumbnailController::~BrowserThumbnailController()
{
    m_metadataSearch.request_stop();
}

void BrowserThumbnailController::setMode(Mode mode, double thumbnailSize)
{
    if (m_view) {
        m_view->setObjectsController(nullptr);
        m_view->widget()->hide();
    }
    m_view = &viewFor(mode);
    m_firstSoFar.reset();
    setFocusProxy(m_view->widget());
    m_view->widget()->show();
    layout()->activate(); // what is in sight depends on the size
    m_view->setThumbnailSize(thumbnailSize);
    m_view->setObjectsController(&m_images);
    m_view->scrollSelectedImagesToVisible();
    imagesChanged();
}

ThumbnailView &BrowserThumbnailController::viewFor(Mode mode)
{
    ThumbnailView *&view = m_views[mode];
    if (!view) {
        view = makeView(mode);
        m_prepare(*view);
        view->widget()->viewport()->installEventFilter(this);
        static_cast<QGridLayout *>(layout())->addWidget(view->widget(), 0, 0);
        m_emptyView->raise();
    }
    return *view;
}

void BrowserThumbnailController::imagesChanged()
{
    m_emptyView->setNotice(noticeFor(m_images));
    searchMetadata();
    if (m_view == m_views[Strip] && (!m_images.selectedImage() || m_firstSoFar))
        selectFirstImage();
}

// Who searches for a keyword among the names would think that there is no such image.
void BrowserThumbnailController::searchMetadata()
{
    m_metadataSearch.request_stop();
    SearchEngine search = m_images.searchEngine();
    if (m_images.numberOfVisibleImages() > 0 || m_images.isBusy() || search.mode != SearchEngine::Name
        || !search.isFilterEnabled())
        return;
    search.mode = SearchEngine::Metadata;
    ImageList images;
    for (const auto &directory : m_images.directories())
        images += directory->images();
    m_metadataSearch = IVDirectoryRoot::sharedRoot().walkers().addOperation(
        [=, self = QPointer(this)](const std::stop_token &stop) {
            const auto isMatch = [&](const auto &image) {
                return stop.stop_requested() || !search.isImageFiltered(*image);
            };
            if (std::ranges::none_of(images, isMatch))
                return;
            onMainThread([=] {
                if (self && !stop.stop_requested())
                    self->m_emptyView->setNotice({"search", text("No names match the search"),
                        text("Keywords or other metadata do. The menu of the search field has “Metadata”.")});
            });
        });
}

// A strip is there to choose the image beside it, so it starts with one. Folders are read in no order: until
// the user chooses, the selection stays with whichever image is the first.
void BrowserThumbnailController::selectFirstImage()
{
    // A viewer would follow to the first one, away from the image that it was opened for.
    if (const auto viewed = m_images.currentImageOfChild())
        return m_images.selectImages({viewed});
    const auto first = m_images.imageAtIndex(0);
    m_firstSoFar = m_images.isBusy() ? first : nullptr;
    if (first)
        m_images.selectImages({first});
}

void BrowserThumbnailController::selectionDidChange()
{
    if (m_images.selectedImages() != ImageList{m_firstSoFar})
        m_firstSoFar.reset();
    m_isSelectionUnsettled = m_view->isSelectingByPointer();
    if (!m_isSelectionUnsettled)
        Q_EMIT selectionSettled();
}

bool BrowserThumbnailController::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonRelease && std::exchange(m_isSelectionUnsettled, false))
        Q_EMIT selectionSettled();
    return false;
}

QColor BrowserThumbnailController::textColor() const
{
    return m_view == m_views[List] ? palette().color(QPalette::Text)
                                   : FontsAndColorsPrefs::sharedPrefs().thumbnailNameColor();
}
