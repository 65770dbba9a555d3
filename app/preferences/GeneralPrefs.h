#pragma once

#include "PathSetting.h"
#include "SharedPrefs.h"
#include "numberSettings.h"

enum class AppearanceStyle { System, Light, Dark };

// What belongs to no other area, the states of windows among it.
struct GeneralPrefs : SharedPrefs<GeneralPrefs> {
    ChoiceSetting<AppearanceStyle> appearanceStyle{
        "Appearance", AppearanceStyle::Dark, AppearanceStyle::System, AppearanceStyle::Dark};

    // The application last chosen in Open With, as a desktop file.
    PathSetting defaultApplication{"DefaultApplcation"};
    // Name of the image format last saved.
    Setting<QString> defaultSaver{"DefaultSaver"};
    Setting<QVariantMap> batchRenameInfo{"BatchRenameInfo"};
    Setting<QVariantMap> batchConvertInfo{"BatchConvertInfo"};
    Setting<QVariantMap> batchMetadataInfo{"BatchMetadataInfo"};
    Setting<QVariantMap> importInfo{"ImportInfo"};
    // Name of the keyword preset that fills the keyword menus.
    Setting<QString> keywordSet{"KeywordSet"};
    // An edit in the metadata panel applies to all selected images.
    Setting<bool> autoSyncMetadata{"MetadataAutoSync", true};

    // What the inspector keeps about each of its blocks by name: a text, or that it is collapsed.
    bool isSidebarBlockCollapsed(const QString &name) const;
    void setSidebarBlockCollapsed(const QString &name, bool isCollapsed);
    QString sidebarBlockText(const QString &name) const;
    void setSidebarBlockText(const QString &name, const QString &text);

    Setting<int> mapType{"MapType", 1};
    Setting<bool> mapShowLabels{"MapShowLabels", true};
    Setting<bool> mapLocked{"MapLocked"};
    PositiveSetting mapZoom{"MapZoom", 2};
    Setting<QVariantMap> mapStartingLocation{"MapStartingLocation"}; // "lat" and "lng" of the centre

    ClampedSetting<float> movieVolume{"MovieVolume", 1, 0, 1};
    ChoiceSetting<int> histogramType{"HistogramType", 0, 0, 4};
    PositiveSetting cropRatio{"CropRatio", 1};

private:
    Setting<QVariantMap> m_sidebarBlocks{"SidebarCollapsed"};
};
