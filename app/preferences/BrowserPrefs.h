#pragma once

#include <array>

#include <QDateTime>

#include "PathSetting.h"
#include "SharedPrefs.h"
#include "numberSettings.h"

// The browser: folders, sidebar and thumbnails.
struct BrowserPrefs : SharedPrefs<BrowserPrefs> {
    // What a new browser shows unless it starts with the last folders.
    PathSetting initialPath{"InitialPath"};
    PathListSetting lastFolders{"LastFolders"};
    Setting<bool> startWithLastFolders{"StartWithLastFolders", true};
    // Opening a file from outside opens its folder instead.
    Setting<bool> startWithFolderOfDroppedImage{"StartWithFolderOfDroppedImage"};
    // As the user typed it.
    Setting<QString> goToFolderPath{"GoToFolder"};
    // Last folder chosen for copying, moving and saving.
    PathSetting saveFolderPath{"SaveFolder"};

    PathListSetting userPlaces{"UserPlaces"};
    void addToUserPlaces(const std::filesystem::path &place);
    void removeFromUserPlaces(const std::filesystem::path &place);
    Setting<QStringList> expandedNodeIdentifiers{"ExpandedNodeIdentifiers",
        {"0:/Searches", "1:/Devices", "2:/Volumes", "3:/QuvLibraries", "4:/Places"}};
    // The smart folders.
    Setting<QVariantList> searchList{"SearchList"};
    // Levels of subfolders whose images are shown with a folder.
    ClampedSetting<int> deepFolderView{"DeepFolderView", 0, 0, 10};
    // Files that can't be decoded.
    Setting<bool> hideUnknownImages{"HideUnknownFormats"};

    // Whether thumbnails are kept in the database, and the quality of their compression from 0 to 1.
    Setting<bool> thumbnailCacheEnabled{"ThumbnailCacheEnabled", true};
    ChoiceSetting<double> thumbnailCacheQuality{"ThumbnailCacheQuality", 0.8, 0, 1};

    // From 0 to 3.
    ChoiceSetting<int> thumbnailViewNumber{"ThumbnailView", 0, 0, 3};
    // Beside the thumbnails of a view: 0 for the image, 1 for the map.
    int browserDetailView(int view) const;
    void setBrowserDetailView(int view, int detailView);

    // Places of sliders, from 0 to 100.
    ClampedSetting<double> thumbnailSize{"ThumbnailSize", 50, 0, 100};
    ClampedSetting<double> thumbnailListViewSize{"ThumbnailListViewSize", 50, 0, 100};
    Setting<double> browserImageScaling{"BrowserImageScaling"}; // only stored

    Setting<bool> showFileExtension{"ShowFileExtension", true};
    ChoiceSetting<int> gridType{"BrowserGrid", 0, 0, 5};
    Setting<bool> hideThumbnailNames{"HideThumbnailNames"};
    Setting<bool> hideThumbnailKeywords{"HideThumbnailKeywords", true};
    Setting<bool> hideThumbnailTags{"HideThumbnailTags", true};
    Setting<bool> showThumbnailDate{"BrowserShowThumbnailDate"};
    Setting<bool> showingMetadata{"BrowserShowMetadata", true};
    Setting<bool> enableToolTips{"EnableToolTips", true};
    // Identifiers in the order shown; empty for the list's own choice.
    Setting<QStringList> listviewColumns{"ListviewColumns"};

    // Until the user chooses, the clock is the one that people use here.
    static bool isClockHalved();
    Setting<bool> enable24Hours{"Enable24Hours", !isClockHalved()};
    // "Dec 26, 2026 17:04:59", or the same with twelve hours.
    QString standardDate(const QDateTime &date) const;

private:
    // Only the first and the third view let the user choose.
    std::array<Setting<int>, 2> m_detailViews{
        Setting<int>("BrowserDetailView0"), Setting<int>("BrowserDetailView2")};
};
