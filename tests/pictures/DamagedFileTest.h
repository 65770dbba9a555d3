#pragma once

#include "pictures.h"

// Who makes a file that is then cut short and spoilt.
struct Maker {
    const char *name;
    const char *command; // makes the file "picture"
};

inline void PrintTo(const Maker &maker, std::ostream *out)
{
    *out << maker.name;
}

// Each format has a row for every way in which it stores pixels.
class DamagedFileTest : public testing::TestWithParam<Maker> {
protected:
    void SetUp() override;
    std::string m_file;
};
