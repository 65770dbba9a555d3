#pragma once

#include "ThumbnailView.h"

#include <array>
#include <stop_token>

#include <QWidget>

class EmptyView;

// The thumbnails of a browser in the view that its mode asks for, or the reason why there are none. A view is
// made when it is first needed and then kept, with the widths of its columns.
class BrowserThumbnailController : public QWidget {
    Q_OBJECT
public:
    enum Mode { Icons, Strip, List, Maps }; // as the settings have them
    // Every new view is given to the owner, who says what it opens and takes.
    using Prepare = std::function<void(ThumbnailView &)>;

    BrowserThumbnailController(IVObjectsController &images, Prepare prepare);
    ~BrowserThumbnailController() override;

    void setMode(Mode mode, double thumbnailSize);
    ThumbnailView &thumbnailView() const { return *m_view; } // once there is a mode

Q_SIGNALS:
    // The selection has changed, and the user doesn't go on changing it with the pointer held down.
    void selectionSettled();

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
    ThumbnailView &viewFor(Mode mode);
    void selectionDidChange();
    void imagesChanged();
    void selectFirstImage();
    void searchMetadata();
    QColor textColor() const;

    IVObjectsController &m_images;
    const Prepare m_prepare;
    std::array<ThumbnailView *, 4> m_views = {}; // by mode
    ThumbnailView *m_view = nullptr;
    EmptyView *const m_emptyView;
    std::stop_source m_metadataSearch{std::nostopstate};
    std::shared_ptr<IVImage> m_firstSoFar; // selected for the user, while more images are to come
    bool m_isSelectionUnsettled = false;
};
