#pragma once

#include <string>

// A PDF document of one page, 600 x 400 points, black at the left. Its forms draw each other ten times each,
// so nine levels take for ever.
inline std::string nestedForms(int levels)
{
    const auto object = [](int number, const std::string &content) {
        return std::to_string(number) + " 0 obj <<" + content + " endobj\n";
    };
    const auto stream = [](const std::string &text) {
        return "/Length " + std::to_string(text.size()) + ">> stream\n" + text + "\nendstream";
    };
    std::string text = "%PDF-1.4\n" + object(1, "/Type/Catalog/Pages 2 0 R>>")
        + object(2, "/Type/Pages/Kids[3 0 R]/Count 1>>")
        + object(3,
            "/Type/Page/Parent 2 0 R/MediaBox[0 0 600 400]/Contents 4 0 R"
            "/Resources<</XObject<</F 5 0 R>>>>>>")
        + object(4, stream("/F Do"));
    for (int form = 5; form < 5 + levels; ++form) {
        std::string calls;
        for (int i = 0; i < 10; ++i)
            calls += "/F Do ";
        text += object(form,
            "/Type/XObject/Subtype/Form/BBox[0 0 600 400]/Resources<</XObject<</F " + std::to_string(form + 1)
                + " 0 R>>>>" + stream(calls));
    }
    text += object(5 + levels, "/Type/XObject/Subtype/Form/BBox[0 0 600 400]" + stream("0 0 300 400 re f"));
    return text + "trailer <</Root 1 0 R>>\n";
}
