#include "ExifNameTextField.h"
#include "support.h"

TEST(ExifNameTextField, SelectsTheNameWithoutItsExtension)
{
    ExifNameTextField field;
    const std::pair<const char *, const char *> names[] = {{"IMG_0001.JPG", "IMG_0001"},
        {"photo.final.jpg", "photo.final"}, {"README", "README"}, {".hidden", ".hidden"}};
    for (const auto &[name, selected] : names) {
        field.setText(name);
        field.selectValue();
        EXPECT_EQ(field.selectedText(), selected);
    }
}
