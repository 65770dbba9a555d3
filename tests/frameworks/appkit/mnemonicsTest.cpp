#include "mnemonics.h"
#include "support.h"

#include <QAction>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QMenu>
#include <QMessageBox>

TEST(Mnemonics, AreOneLetterEachAndStayTheSame)
{
    const std::pair<const char *, const char *> entries[] = {{"Copy", "&Copy"}, {"Copy Name", "Copy &Name"},
        {"Crop", "C&rop"}, {"Tags && More", "Tags && &More"}, {"Cu&t", "Cu&t"}, {"Open", "&Open"},
        {"On\tSpace", "On\tSpace"}, {"", ""}};
    QMenu menu;
    for (const auto &entry : entries)
        menu.addAction(entry.first);
    for (int opening = 0; opening < 2; ++opening) {
        assignMnemonics(menu);
        for (int i = 0; i < menu.actions().size(); ++i)
            EXPECT_EQ(menu.actions()[i]->text().toStdString(), entries[i].second);
    }
}

TEST(Mnemonics, LeaveTheCheckBoxOfAnAlertALetterToo)
{
    QMessageBox alert;
    for (const char *title : {"Rename", "Apply", "Stop"})
        alert.addButton(title, QMessageBox::AcceptRole);
    alert.setCheckBox(new QCheckBox("Apply to all"));
    assignMnemonics(*alert.findChild<QDialogButtonBox *>());
    EXPECT_EQ(alert.checkBox()->text(), "A&pply to all");
}
