#include "dragFiles.h"
#include "ProgramUpToFolders.h"
#include "fileUrls.h"
#include "support.h"

#include <QCoreApplication>
#include <QDrag>
#include <QDropEvent>
#include <QMimeData>

using testing::ElementsAre;

namespace {

class dragFilesTest : public TestWithFolder, protected ProgramUpToFolders {
protected:
    dragFilesTest()
    {
        writeFile(picture, "pixels");
        writeFile(sidecar, "stars");
        drag.setMimeData(dataOfFiles({picture}));
        dragFiles(drag);
        QCoreApplication::removePostedEvents(&drag, QEvent::DeferredDelete); // without a screen, it is over
    }

    const std::filesystem::path picture = folder / "a.jpg", sidecar = folder / "a.xmp";
    QObject source;
    QDrag drag{&source};
};

} // namespace

TEST_F(dragFilesTest, HasSidecarsForWhoeverMoves)
{
    const auto offered = [&](Qt::DropAction action) {
        Q_EMIT drag.actionChanged(action);
        return filesOf(*drag.mimeData());
    };
    EXPECT_TRUE(waitFor([&] { return offered(Qt::MoveAction).size() == 2; }));
    EXPECT_THAT(offered(Qt::CopyAction), ElementsAre(picture));
    EXPECT_THAT(offered(Qt::MoveAction), ElementsAre(picture, sidecar));
}

TEST_F(dragFilesTest, CopiesWhenThePointerHasShownIt)
{
    const auto action = [&](QEvent::Type type, Qt::KeyboardModifiers keys = {}) {
        const QDropEvent event(
            {}, Qt::CopyAction | Qt::MoveAction, drag.mimeData(), Qt::LeftButton, keys, type);
        return dropAction(event, {picture}, folder / "trip");
    };
    EXPECT_EQ(action(QEvent::Drop), Qt::MoveAction);
    EXPECT_EQ(action(QEvent::Drop, Qt::ControlModifier), Qt::CopyAction);
    Q_EMIT drag.actionChanged(Qt::CopyAction);
    EXPECT_EQ(action(QEvent::Drop), Qt::CopyAction);
    EXPECT_EQ(action(QEvent::DragMove), Qt::MoveAction);
    Q_EMIT drag.actionChanged(Qt::MoveAction);
    EXPECT_EQ(action(QEvent::Drop), Qt::MoveAction);
}
