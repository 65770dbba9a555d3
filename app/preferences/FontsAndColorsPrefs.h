#pragma once

#include <QGuiApplication>
#include <QPalette>

#include "FontSetting.h"
#include "SharedPrefs.h"
#include "ThemeImageSetting.h"
#include "ThemesController.h"

// A colour of the selected theme. High contrast takes one of the palette instead, and where a dark program
// has its own, the theme's counts while that is light.
class ThemeColorSetting : public Setting<QColor> {
public:
    ThemeColorSetting(const QString &key, const QColor &standard, Settings &theme,
        QPalette::ColorRole highContrast, QColor (*dark)() = nullptr);

    QColor operator()() const;
    bool isInUse() const;

private:
    QPalette::ColorRole m_highContrast;
    QColor (*m_dark)();
};

// The fonts, colours and background pictures of all windows, as the selected theme has them. For the main
// thread.
class FontsAndColorsPrefs : public SharedPrefs<FontsAndColorsPrefs> {
    Settings m_theme{""};

public:
    // Grey level and opacity of the grid behind curves and histograms.
    static constexpr double filterGridColorComponent = 0.4;
    static constexpr double filterGridAlpha = 0.8;

    FontSetting sidebarFont{"Sidebar", 12, m_theme};
    // For headings.
    static QFont sidebarLabelFont();
    ThemeColorSetting sidebarBgColor{
        "SidebarBgColor", QColor(227, 227, 227), m_theme, QPalette::Base, darkSidebar};

    FontSetting listviewFont{"Listview", 10, m_theme};
    ThemeColorSetting listviewBgColor{
        "ListviewBgColor", QColor(220, 220, 220), m_theme, QPalette::Base, darkRow};
    ThemeColorSetting listviewAlternateBgColor{"ListviewAlternateBgColor", QColor(200, 200, 200), m_theme,
        QPalette::AlternateBase, darkAlternateRow};

    ThemeColorSetting thumbnailBgColor{"ThumbnailBgColor", QColor(128, 128, 128), m_theme, QPalette::Base};
    ThemeImageSetting thumbnailBgPattern{"ThumbnailBgPattern", m_theme};
    Setting<QColor> thumbnailBorderColor{"ThumbnailBorderColor", QColor(170, 170, 170), m_theme};
    ThemeColorSetting thumbnailSelectedBorderColor{"ThumbnailSelectedBorderColor",
        QGuiApplication::palette().color(QPalette::Highlight), m_theme, QPalette::Highlight};
    ThemeColorSetting thumbnailNameColor{"ThumbnailNameColor", Qt::white, m_theme, QPalette::Text};
    ThemeColorSetting thumbnailKeywordsColor{
        "ThumbnailKeywordsColor", QColor(255, 255, 170), m_theme, QPalette::Text};
    Setting<bool> drawsThumbnailBorder{"DrawThumbnailBorder", false, m_theme};
    Setting<bool> drawsThumbnailShadow{"DrawThumbnailShadow", true, m_theme};
    // Behind transparent pixels, in saved images as well.
    Setting<QColor> thumbnailTransparentColor{"ThumbnailTransparentColor", Qt::white, m_theme};

    Setting<QColor> previewBgColor{"PreviewBgColor", Qt::black, m_theme};
    ThemeImageSetting previewBgPattern{"PreviewBgPattern", m_theme};
    Setting<QColor> fullscreenBgColor{"FullscreenBgColor", Qt::black, m_theme};
    ThemeImageSetting fullscreenBgPattern{"FullscreenBgPattern", m_theme};
    // Behind transparent areas of images, where black drawings would be lost.
    Setting<bool> drawsCheckerboard{"DrawCheckerboard", true, m_theme};

    FontSetting slideshowFont{"Slideshow", 48, m_theme};
    Setting<QColor> slideshowBgColor{"slideshowBgColor", Qt::black, m_theme};
    ThemeImageSetting slideshowBgPattern{"SlideshowBgPattern", m_theme};

    Setting<QColor> mapsPinColor{"MapsPinColor", Qt::red, m_theme};
    Setting<QColor> mapsSelectedPinColor{"MapsSPinColor", QColor(255, 128, 0), m_theme};

    ThemesController themes{m_theme};

private:
    static QColor darkSidebar();
    static QColor darkRow();
    static QColor darkAlternateRow();
};
