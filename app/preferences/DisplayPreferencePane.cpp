#include "DisplayPreferencePane.h"

#include <QGuiApplication>
#include <QScreen>
#include <QStandardPaths>

#include "text.h"
#include "theme.h"

using namespace settingControls;

namespace {

// Runs now, and when a screen has come, gone or changed its size.
void followScreens(QWidget *control, const std::function<void()> &show)
{
    const auto watch = [=](const QScreen *screen) {
        QObject::connect(screen, &QScreen::geometryChanged, control, show);
    };
    for (const QScreen *screen : QGuiApplication::screens())
        watch(screen);
    QObject::connect(qGuiApp, &QGuiApplication::screenAdded, control, watch);
    QObject::connect(qGuiApp, &QGuiApplication::screenAdded, control, show);
    QObject::connect(qGuiApp, &QGuiApplication::screenRemoved, control, show);
    show();
}

} // namespace

DisplayPreferencePane::DisplayPreferencePane()
{
    auto *columns = new QHBoxLayout(this);
    columns->setSpacing(3 * look::margin);
    for (const auto add : {&DisplayPreferencePane::addLeftRows, &DisplayPreferencePane::addRightRows}) {
        auto *form = new Form;
        columns->addLayout(form);
        (this->*add)(*form);
    }
}

void DisplayPreferencePane::addLeftRows(Form &form)
{
    form.addGroup(text("At start:"),
        {checkBox(text("Open the last folders"), m_browser.startWithLastFolders),
            checkBox(text("Open the folder instead of a file"), m_browser.startWithFolderOfDroppedImage)});
    form.addGroup(text("First folder:"),
        {folderButton(
            m_browser.initialPath, QStandardPaths::writableLocation(QStandardPaths::PicturesLocation))});
    form.addGroup(text("Subfolders:"),
        {slider(
            0, 10, m_browser.deepFolderView, [this] { return m_browser.deepFolderView(); },
            [this](int levels) { m_browser.deepFolderView.set(levels); },
            [this] { return text("Level: %1", {QString::number(m_browser.deepFolderView())}); })});

    QCheckBox *store = checkBox(text("Store them on disk"), m_browser.thumbnailCacheEnabled);
    QWidget *quality = slider(
        0, 100, m_browser.thumbnailCacheQuality,
        [this] { return qRound(m_browser.thumbnailCacheQuality() * 100); },
        [this](int percent) { m_browser.thumbnailCacheQuality.set(percent / 100.0); },
        [this] { return QString::asprintf("%.0f%%", m_browser.thumbnailCacheQuality() * 100); });
    follow(quality, m_browser.thumbnailCacheEnabled,
        [this, quality] { quality->setEnabled(m_browser.thumbnailCacheEnabled()); });
    form.addGroup(text("Thumbnails:"),
        {checkBox(text("Show file extensions"), m_browser.showFileExtension),
            checkBox(text("Show tool tips"), m_browser.enableToolTips), animation(), store});
    form.addGroup(text("Quality:"), {quality});
    form.addGroup(text("Dates:"), {checkBox(text("24-hour clock"), m_browser.enable24Hours)});

    QCheckBox *sync =
        checkBox(text("Follow the selection in the browser"), m_display.syncBrowserViewerWindows);
    follow(sync, m_display.singleWindowPreview,
        [this, sync] { sync->setEnabled(m_display.singleWindowPreview()); });
    form.addGroup(text("Viewer:"),
        {checkBox(text("One window for all images"), m_display.singleWindowPreview), sync,
            checkBox(text("Add images to the recent files"), m_display.updateRecentItemsMenu)});
}

void DisplayPreferencePane::addRightRows(Form &form)
{
    form.addGroup(text("Window size:"),
        {checkBox(text("Fit each image"), m_display.resizeWindowToImageSize),
            checkBox(text("Follow the zoom"), m_display.resizeWindowToImageZoom),
            checkBox(text("Fill the screen"), m_display.maximizeImageWindow),
            checkBox(text("Keep to the middle of the screen"), m_display.centerWindowFrame),
            checkBox(text("Animate changes"), m_display.animateWindowFrame)});
    form.addGroup(text("Fullscreen:"),
        {checkBox(text("Open images in fullscreen"), m_display.defaultFullscreenPreview),
            checkBox(text("Keep the toolbar and the inspector"), m_display.lionFullscreen)});
    form.addGroup(text("Images:"),
        {checkBox(text("Go from the last to the first"), m_display.loopImages),
            checkBox(text("Scroll with the arrow keys"), m_display.scrollWithArrowKeys),
            checkBox(text("Show transparency"), m_display.renderAlphaChannel),
            checkBox(text("Develop camera raw files"), m_display.developRAW),
            checkBox(text("Use the full resolution of the screen"), m_display.usingDisplayResolution),
            checkBox(text("Draw with the graphics card"), m_display.enableOpenGL),
            checkBox(text("Play movies at once"), m_display.autoplayVideos)});

    // Last, since a group that is hidden leaves its distance.
    QWidget *screen = screenChoice();
    QWidget *allScreens =
        checkBox(text("Fullscreen covers all screens"), m_display.fullscreenToMultipleScreens);
    form.addGroup(text("Screen:"), {screen, allScreens});
    followScreens(screen, [&form, screen, allScreens] {
        for (QWidget *row : {screen, allScreens})
            form.setRowVisible(row, QGuiApplication::screens().size() > 1);
    });
}

QWidget *DisplayPreferencePane::animation()
{
    Setting<int> &frequency = m_display.selectedAnimateImageFrequencyTag;
    auto *box = new QCheckBox(text("Play animated images"));
    follow(box, frequency, [box, &frequency] { box->setChecked(frequency() != -1); });
    connect(box, &QCheckBox::clicked, this, [&frequency](bool isOn) { frequency.set(isOn ? 1 : -1); });
    return box;
}

QWidget *DisplayPreferencePane::screenChoice()
{
    QComboBox *box = choice({}, m_display.selectedPreviewScreenIndex);
    followScreens(box, [this, box] {
        const QList<QScreen *> screens = QGuiApplication::screens();
        box->clear();
        for (const QScreen *screen : screens)
            box->addItem(QString("%1 (%2 × %3)")
                             .arg(screen->name())
                             .arg(screen->size().width())
                             .arg(screen->size().height()));
        box->setCurrentIndex(int(screens.indexOf(m_display.selectedPreviewScreen())));
    });
    return box;
}
