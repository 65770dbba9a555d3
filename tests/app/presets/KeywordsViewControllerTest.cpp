/*
 * Types into the keyword list as a user would, through its buttons and whichever editor holds the
 * focus, and checks both the list itself and the names that valuesChanged sent last.
 */
#include "KeywordsViewController.h"
#include "support.h"

#include <QCoreApplication>
#include <QLineEdit>
#include <QListWidget>
#include <QTest>
#include <QToolButton>

TEST(KeywordsViewController, AddsNamesAndRemovesKeywords)
{
    KeywordsViewController view;
    view.show();
    view.setValues(QVariantList{QVariantMap{{"Name", "Sea"}}});
    QStringList names;
    QObject::connect(&view, &PresetsDetailView::valuesChanged, [&](const QVariant &values) {
        names.clear();
        for (const QVariant &keyword : values.toList())
            names.append(keyword.toMap().value("Name").toString());
    });
    auto *list = view.findChild<QListWidget *>();
    auto *add = view.findChild<QToolButton *>();
    for (const auto &[name, key] : {std::pair("Lake", Qt::Key_Return), {"River", Qt::Key_Tab}}) {
        add->click();
        QTest::keyClicks(view.focusWidget(), name);
        QTest::keyClick(view.focusWidget(), key);
        // Closing an editor may wait in the event queue, so the focus is checked only after that
        // has run.
        QCoreApplication::processEvents();
        EXPECT_FALSE(qobject_cast<QLineEdit *>(view.focusWidget())) << name;
    }
    EXPECT_EQ(names, QStringList({"Sea", "Lake", "River"}));
    list->item(1)->setText(" ");
    EXPECT_EQ(list->item(1)->text(), "Lake");

    EXPECT_EQ(list->selectedItems().size(), 1);
    // River was added last and is still the selected row, so it goes and Lake stays.
    view.findChildren<QToolButton *>().at(1)->click();
    EXPECT_EQ(names, QStringList({"Sea", "Lake"}));
}
