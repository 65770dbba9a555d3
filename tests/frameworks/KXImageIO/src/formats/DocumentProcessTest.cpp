#include "DocumentProcess.h"

#include "support.h"

#include <fcntl.h>
#include <thread>
#include <unistd.h>

using namespace KXImageIO;

namespace {

class DocumentProcessTest : public TestWithFolder {
protected:
    // A drawing of one colour, and its first pixel as cairo has it.
    uint32_t draw(const std::string &color) const
    {
        const auto path = folder / (color + ".svg");
        writeFile(path,
            "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'><path d='M0 0H9V9H0' fill='#"
                + color + "'/></svg>");
        const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
        DocumentProcess document("vosk-svg", file, {});
        close(file);
        const auto pixels = document.draw(0, {9, 9}, {});
        return *reinterpret_cast<const uint32_t *>(pixels->room().data());
    }

    // A lease for writing is given to nobody else but the only one.
    bool isOpenElsewhere(const std::string &name) const
    {
        const int file = open((folder / name).c_str(), O_RDWR | O_CLOEXEC);
        bool isOpen = true;
        for (int i = 0; i < 500 && isOpen; ++i) {
            isOpen = fcntl(file, F_SETLEASE, F_WRLCK) != 0;
            std::this_thread::sleep_for(std::chrono::milliseconds(isOpen ? 10 : 0));
        }
        close(file);
        return isOpen;
    }
};

TEST_F(DocumentProcessTest, ServesOneDocumentAfterTheOtherAndKeepsNoneOpen)
{
    EXPECT_EQ(draw("ff0000"), 0xFFFF0000);
    EXPECT_EQ(draw("0000ff"), 0xFF0000FF);
    EXPECT_FALSE(isOpenElsewhere("ff0000.svg"));
    EXPECT_FALSE(isOpenElsewhere("0000ff.svg")); // or its disk couldn't be ejected
}

} // namespace
