#pragma once

#include "DependentSetting.h"
#include "SharedPrefs.h"
#include "numberSettings.h"

class QScreen;

// How the viewer behaves.
struct DisplayPrefs : SharedPrefs<DisplayPrefs> {
    // The screen on which viewer windows open.
    QScreen *selectedPreviewScreen() const;
    // Its place in QGuiApplication::screens().
    Setting<int> selectedPreviewScreenIndex{"PreviewScreen"};

    Setting<bool> updateRecentItemsMenu{"UpdateRecentItemsMenu", true};
    // A new viewer window starts in full screen.
    Setting<bool> defaultFullscreenPreview{"DefaultFullscreenScreen"};
    Setting<bool> fullscreenToMultipleScreens{"FullscreenMultipleScreen"};
    // Full screen is the whole window, as in other programs of the desktop, instead of the picture alone.
    Setting<bool> lionFullscreen{"LionFullscreen"};
    // One image pixel for each device pixel.
    Setting<bool> usingDisplayResolution{"UseDisplayResolution"};

    // After a change of size.
    Setting<bool> centerWindowFrame{"CenterWindowFrame", true};
    Setting<bool> maximizeImageWindow{"MaximizeImageWindow"};
    Setting<bool> resizeWindowToImageSize{"ResizeWindowToImageSize", true};
    Setting<bool> resizeWindowToImageZoom{"ResizeWindowToImageZoom", true};
    Setting<bool> animateWindowFrame{"AnimateWindowFrame"};

    // One viewer window for all images.
    Setting<bool> singleWindowPreview{"SinglePreviewWindow", true};
    // The browser's selection and the viewer follow each other.
    DependentSetting syncBrowserViewerWindows{"SyncBrowserViewerWindow", true, singleWindowPreview};

    // With -1, animated thumbnails don't start by themselves.
    ChoiceSetting<int> selectedAnimateImageFrequencyTag{"AnimateImageFrequency", 1, -1, 1};
    // After the last image comes the first.
    Setting<bool> loopImages{"LoopImages"};
    // Camera raw files are developed, instead of showing the preview inside them.
    Setting<bool> developRAW{"DevelopRAW"};
    Setting<bool> scrollWithArrowKeys{"ScrollWithArrowKeys"};
    // Rating and flag, over the image.
    Setting<bool> showMetadata{"ViewerShowMetadata", true};
    Setting<bool> renderAlphaChannel{"EnableAlphaChannel", true};
    // New viewers draw through the graphics card, where there is one.
    Setting<bool> enableOpenGL{"EnableOpenGL", true};
    Setting<bool> autoplayVideos{"AutoplayVideos", true};
};
