#include "KeywordsViewController.h"
#include "support.h"

#include <QCoreApplication>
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
    for (const char *name : {"Lake", "River"}) {
        add->click();
        QTest::keyClicks(view.focusWidget(), name);
        QTest::keyClick(view.focusWidget(), Qt::Key_Return);
        QCoreApplication::processEvents();
    }
    EXPECT_EQ(names, QStringList({"Sea", "Lake", "River"}));
    list->item(1)->setText(" ");
    EXPECT_EQ(list->item(1)->text(), "Lake");

    EXPECT_EQ(list->selectedItems().size(), 1);
    view.findChildren<QToolButton *>().at(1)->click();
    EXPECT_EQ(names, QStringList({"Sea", "Lake"}));
}
