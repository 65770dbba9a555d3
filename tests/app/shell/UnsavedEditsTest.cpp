#include "ImageNews.h"
#include "Program.h"
#include "imageEdits.h"
#include "support.h"
#include "systemImages.h"

#include <QAbstractButton>
#include <QMessageBox>

// Nothing of such a change is kept, so nobody could save it later.
TEST(UnsavedEdits, AreAskedAboutWhenASilentDiskHasRefusedThem)
{
    installSystemImages();
    const MemoryCard card;
    if (!card.isMounted())
        GTEST_SKIP() << "This machine can't mount a card.";
    output("convert rose: " + quoted(card / "a.png"));
    Program program;
    const auto image = IVImage::imageWithPath(card / "a.png");
    EXPECT_TRUE(program.mayDropUnsavedEdits());

    card.setSilent(true);
    imageEdits::setRating({image}, 4);
    const NextAlert question("Cancel");
    EXPECT_FALSE(program.mayDropUnsavedEdits());
    card.setSilent(false);
    EXPECT_THAT(question.text().toStdString(), testing::HasSubstr("a.png"));
}

// A slow disk refuses one after the other.
TEST(UnsavedEdits, AreToldTogetherOnceSomebodyHasReadOfTheFirst)
{
    Program program;
    const TempFolder folder;
    const auto refuse = [&](const char *name) {
        writeFile(folder / name, "");
        ImageNews::shared().reportSavingFailed(KXFSRef::fsRefForPath(folder / name), "It is full.");
    };
    std::deque<const char *> later{"b.jpg", "c.jpg"};
    std::vector<std::string> told;
    QTimer reader;
    QObject::connect(&reader, &QTimer::timeout, [&] {
        auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget());
        if (!box)
            return;
        if (!later.empty()) {
            refuse(later.front());
            return later.pop_front();
        }
        told.push_back(box->text().toStdString());
        box->buttons().first()->click();
    });
    reader.start(20);
    refuse("a.jpg");
    EXPECT_TRUE(waitFor([&] { return !told.empty() && !QApplication::activeModalWidget(); }));
    EXPECT_THAT(told, testing::ElementsAre(testing::HasSubstr("a.jpg"), testing::HasSubstr("2 files")));
}
