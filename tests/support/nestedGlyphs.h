#pragma once

#include <string>

// A PDF document of one page, 600 x 400 points, black at the left. It writes ten glyphs, each of which writes
// ten of the next font, so nine levels take for ever.
inline std::string nestedGlyphs(int levels)
{
    const auto object = [](int number, const std::string &content) {
        return std::to_string(number) + " 0 obj <<" + content + " endobj\n";
    };
    const auto stream = [](const std::string &text) {
        return "/Length " + std::to_string(text.size()) + ">> stream\n" + text + "\nendstream";
    };
    const auto resources = [](int font) {
        return "/Resources<</Font<</F " + std::to_string(font) + " 0 R>>>>";
    };
    const std::string text = "BT /F 1 Tf (aaaaaaaaaa) Tj ET";
    std::string file = "%PDF-1.4\n" + object(1, "/Type/Catalog/Pages 2 0 R>>")
        + object(2, "/Type/Pages/Kids[3 0 R]/Count 1>>")
        + object(3, "/Type/Page/Parent 2 0 R/MediaBox[0 0 600 400]/Contents 4 0 R" + resources(5) + ">>")
        + object(4, stream(text));
    for (int level = 1; level <= levels; ++level) {
        const int font = 3 + 2 * level;
        file += object(font,
                    "/Type/Font/Subtype/Type3/FontBBox[0 0 600 400]/FontMatrix[1 0 0 1 0 0]/FirstChar 97"
                    "/LastChar 97/Widths[0]/Encoding<</Differences[97/a]>>/CharProcs<</a "
                        + std::to_string(font + 1) + " 0 R>>" + resources(font + 2) + ">>")
            + object(font + 1, stream("0 0 d0 " + (level < levels ? text : "0 0 300 400 re f")));
    }
    return file + "trailer <</Root 1 0 R>>\n";
}
