#pragma once

#include <span>

#include "TagBlock.h"

// A tag that has its place in the metadata panel.
struct TagItemDef {
    enum Listing { Always, IfPresent, Hidden };

    const char *tagName;
    Listing listing = Always;
    TagItem::Kind kind = TagItem::Fact;
    const char *property = nullptr; // tells the value, where a tag alone doesn't
    const char *format = "%1"; // puts a unit to the value
};

// In the order of the panel.
std::span<const TagItemDef> exifTagList();
std::span<const TagItemDef> iptcTagList();
std::span<const TagItemDef> gpsTagList();
