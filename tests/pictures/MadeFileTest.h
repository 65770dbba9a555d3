#pragma once

#include "pictures.h"

#include <memory>

// One way to store a picture: who makes such a file, and who tells what it shows.
struct Made {
    const char *name;
    const char *command; // makes the file "picture"
    const char *reference = "convert picture"; // what it shows
    double tolerance = 0;
};

inline void PrintTo(const Made &made, std::ostream *out)
{
    *out << made.name;
}

// Each format has a table of these.
class MadeFileTest : public testing::TestWithParam<Made> {
protected:
    static void SetUpTestSuite() { s_folder = std::make_unique<PictureFolder>(); }
    static void TearDownTestSuite() { s_folder.reset(); }
    static inline std::unique_ptr<PictureFolder> s_folder;
};
