/*
 * Checks that the reason for a failed rename blames the disk's rules for names when the target's
 * last part has a colon, not a folder above.
 */
#include "failureReason.h"

#include <filesystem>

#include <gtest/gtest.h>

namespace fs = std::filesystem;

TEST(failureReasonTest, TellsWhyADiskRefusesAName)
{
    const auto reasonFor = [](const fs::path &to) {
        return failureReason(fs::filesystem_error(
            "Can't rename", "/12:30/.new", to, make_error_code(std::errc::invalid_argument)));
    };
    EXPECT_TRUE(reasonFor("/card/12:30.jpg").contains("takes no names with"));
    EXPECT_EQ(reasonFor("/12:30/a.jpg"), "Invalid argument");
}
