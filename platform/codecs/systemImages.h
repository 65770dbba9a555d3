#pragma once

// Lets the image library open the formats that it has no reader for: icons, HEIF, JPEG 2000, Photoshop, PICT,
// and what else the plug-ins of Qt read. Call it once, before the first picture loads.
void installSystemImages();
