#include "browserToolbar.h"

#include "KXViewerWindowController.h"
#include "text.h"

ToolbarDefinition browserToolbar(const std::function<QWidget *()> &makeSearchField)
{
    return {"Browser toolbar",
        {
            {"Navigator", text("Back and Forward"),
                {{"goBack", "tb_back", text("Back")}, {"goForward", "tb_forward", text("Forward")}}},
            {"Layout", text("View"),
                {{"selectIconView", "tb_iconview", text("Icons")},
                    {"selectStripView", "tb_stripview", text("Strip")},
                    {"selectListView", "tb_listview", text("List")},
                    {"selectMapsView", "tb_mapsview", text("Map")}}},
            KXViewerWindowController::pointerToolbarItem(),
            KXViewerWindowController::rotateToolbarItem(),
            {"Slideshow", text("Slideshow"), {{"startSlideshowSelected", "tb_slideshow", text("Slideshow")}}},
            {"Space", text("Space")},
            {"Search", text("Search"), {}, makeSearchField},
            KXViewerWindowController::shareToolbarItem(),
            {"Inspector", text("Inspector"), {{"switchInspector", "sb_info", text("Inspector")}}},
        },
        {"Navigator", "Layout", "ToolsExt", "Slideshow", "Space", "Share", "Search", "Inspector"}};
}
