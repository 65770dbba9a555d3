#include "DTCPathView.h"

#include "ProgramUpToFolders.h"
#include "support.h"

#include <QTest>

namespace {

class DTCPathViewTest : public TestWithFolder, protected ProgramUpToFolders {
protected:
    DTCPathViewTest()
    {
        makeFiles({"Pictures/a.jpg", "Pic/a.jpg", "Photo.jpg", "Photos/a.jpg", "pile/a.jpg"});
    }

    // What stands after the folder's path when the disk has answered, with the selection in brackets.
    std::string shown()
    {
        root.readers().waitUntilDone();
        QCoreApplication::processEvents();
        QString text = field.text();
        if (field.hasSelectedText())
            text.insert(field.selectionEnd(), ']').insert(field.selectionStart(), '[');
        return text.mid(start.size()).toStdString();
    }

    std::string afterTyping(const QString &keys)
    {
        field.setText(start);
        for (const QChar key : keys) {
            QTest::keyClick(&field, key.toLatin1());
            shown();
        }
        return shown();
    }

    const QString start = QString::fromStdString(folder / "");
    DTCPathView field;
};

} // namespace

TEST_F(DTCPathViewTest, SuggestsTheRestOfAFoldersName)
{
    const std::pair<const char *, const char *> cases[] = {
        {"Ph", "Ph[otos]"}, // and no file
        {"ph", "Ph[otos]"}, //
        {"p", "p[ile]"}, // the same letter case first
        {"Pic", "Pic"}, // it is there
        {"Pict", "Pict[ures]"}, //
        {"Pict\b\b", "Pi[c]"}, //
        {"Pix", "Pix"}, //
        {"phx", "phx"}, // with the letter cases that were typed
        {"picx", "picx"}, // also behind a whole name
        {"none/P", "none/P"},
    };
    for (const auto &[keys, expected] : cases)
        EXPECT_EQ(afterTyping(keys), expected) << keys;
}

TEST_F(DTCPathViewTest, LeavesASelectionOfTheUsersAlone)
{
    afterTyping("Photos");
    field.setSelection(int(start.size()) + 3, 3);
    QTest::keyClick(&field, Qt::Key_Backspace);
    EXPECT_EQ(shown(), "Pho");
}
