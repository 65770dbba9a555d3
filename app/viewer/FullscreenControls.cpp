#include "FullscreenControls.h"

#include "ActionRouter.h"
#include "ImageNews.h"
#include "KXColorMenuView.h"
#include "KXViewerWindowController.h"
#include "RateView.h"
#include "icon.h"
#include "imageEdits.h"
#include "text.h"
#include "theme.h"

#include <QGuiApplication>
#include <QHBoxLayout>
#include <QToolButton>

FullscreenControls::FullscreenControls(KXViewerWindowController &window)
    : FullscreenAccessoryController(Qt::BottomEdge, &window)
    , m_window(window)
    , m_rateView(new RateView)
    , m_colors(new KXColorMenuView)
{
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(look::margin, 3, look::margin, 3);
    row->setSpacing(look::spacing / 2);
    addButton("prevImage", "tb_back", text("Previous Image"));
    m_playButton = addButton("playSlideshow", "play", text("Slideshow"));
    addButton("nextImage", "tb_forward", text("Next Image"));
    row->addSpacing(2 * look::margin);
    m_flagButton = addButton("switchFlag", "flag", text("Flag"));
    row->addWidget(m_rateView, 0, Qt::AlignVCenter);
    m_colors->setShowsKeys(true);
    m_colors->setContentsMargins(
        look::spacing, 16, 0, 0); // as much above the colours as their names take below
    row->addWidget(m_colors, 0, Qt::AlignVCenter);
    row->addSpacing(look::margin);
    addButton("exitFullscreen", "tb_exit_fullscreen", text("Exit Fullscreen"));

    connect(m_rateView, &RateView::rated, this,
        [this](int rating) { imageEdits::setRating(m_window.commandImages(), rating); });
    connect(m_colors, &KXColorMenuView::chosen, this, [this](int label, auto operation) {
        imageEdits::changeFinderLabel(m_window.commandImages(), label, operation);
    });
    // The window has the router tell of each new image.
    connect(ActionRouter::sharedRouter(), &ActionRouter::changed, this, &FullscreenControls::showState);
    connect(&ImageNews::shared(), &ImageNews::metadataChanged, this, &FullscreenControls::showState);
    showState();
}

QToolButton *FullscreenControls::addButton(
    const QString &command, const QString &iconName, const QString &toolTip)
{
    auto *button = new QToolButton;
    button->setObjectName(command);
    button->setIcon(icon(iconName));
    button->setIconSize({24, 24});
    button->setToolTip(toolTip);
    button->setAccessibleName(toolTip);
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    connect(button, &QToolButton::clicked, this, [this, command] { m_window.command(command)->run(); });
    layout()->addWidget(button);
    m_buttons.append(button);
    return button;
}

void FullscreenControls::showState()
{
    for (QToolButton *button : std::as_const(m_buttons))
        button->setEnabled(m_window.command(button->objectName())->canRun());
    m_playButton->setIcon(icon(m_window.command("playSlideshow")->checked() ? "pause" : "play"));
    const ImageList images = m_window.commandImages();
    const Edits edits = images.isEmpty() ? Edits() : images.first()->knownEdits();
    m_flagButton->setIcon(icon(edits.flagged ? "flagged" : "flag"));
    if (!m_rateView->underMouse() || !QGuiApplication::mouseButtons()) // not while stars are being chosen
        m_rateView->setRating(edits.rating);
    m_colors->setColorTags(imageEdits::commonLabels(images));
    m_rateView->setEnabled(areOnDisk(images));
    m_colors->setEnabled(areOnDisk(images));
}
